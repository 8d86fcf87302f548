/**
 * The letter of a shortcut in upper case, the Latin one also on a keyboard of another script. Where somebody has no
 * Latin keyboard beside that, Firefox on Linux knows only the place of the key.
 */
export const shortcutLetter = ({
  keyCode,
  code,
}: Pick<KeyboardEvent, 'keyCode' | 'code'>): string =>
  keyCode ? String.fromCharCode(keyCode) : code.replace(/^Key/, '')
