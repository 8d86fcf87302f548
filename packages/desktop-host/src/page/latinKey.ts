/**
 * The key as the browser knows its shortcuts: by the Latin letter, also on a keyboard that writes another script.
 * It uses nothing around it, for it goes into scripts as text, too.
 */
export const latinKey = ({ key, keyCode }: { key: string; keyCode: number }): string =>
  (/^[^ -~]$/u.test(key) ? String.fromCharCode(keyCode) : key).toLowerCase()
