/** Stands in a text for every byte that is no UTF-8. What it was is lost when the text is written. */
const unreadable = '\ufffd';

const byteOrderMarkLength = 3;

export const notSavedMessage = '%s was not saved: it is not written in UTF-8, and would lose characters.';

export function mayHaveLostCharacters(text: string): boolean {
  return text.includes(unreadable);
}

/** Whether the text has all that is in its file. A file may also hold that character itself. */
export function isWholeText(text: string, bytesInFile: number): boolean {
  // Hosts need not report a byte order mark.
  const isWhole = () => [0, byteOrderMarkLength].includes(bytesInFile - new Blob([text]).size);
  return !mayHaveLostCharacters(text) || isWhole();
}
