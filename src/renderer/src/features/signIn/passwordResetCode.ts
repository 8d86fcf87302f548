export const PASSWORD_RESET_CODE_LENGTH = 8

/** Brings typed or pasted text into the alphabet of reset codes, which has no letters O and I. */
export const normalizePasswordResetCode = (text: string): string =>
  text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .replaceAll('O', '0')
    .replaceAll('I', '1')
    .slice(0, PASSWORD_RESET_CODE_LENGTH)
