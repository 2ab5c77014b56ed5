/** Stands before the classes of tokens and before those that the editor gives to lines and ranges. */
export const tokenClassPrefix = 'cm-';
