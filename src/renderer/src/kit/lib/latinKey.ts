/**
 * The Latin letter of a key, in lower case, also on a keyboard that writes another script: there, the browser takes
 * Ctrl+Л for Ctrl+K.
 */
export const latinKey = ({ key, keyCode }: Pick<KeyboardEvent, 'key' | 'keyCode'>): string =>
  (/^[^ -~]$/u.test(key) ? String.fromCharCode(keyCode) : key).toLowerCase()
