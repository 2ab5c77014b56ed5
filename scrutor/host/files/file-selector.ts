/** A hidden file input. The caller puts it into its panel and opens the picker by clicking it. */
export function createFileSelectorElement(callback: (file: File) => void): HTMLInputElement {
  const input = document.createElement('input');
  input.type = 'file';
  input.style.display = 'none';
  input.tabIndex = -1;
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    // Without this, choosing the same file again would be no change.
    input.value = '';
    if (file) callback(file);
  });
  return input;
}
