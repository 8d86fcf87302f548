/** Whether people write with a keyboard on the screen, which covers half of the page and knows no Shift+Enter. */
export const writesOnScreen = (): boolean => matchMedia('(pointer: coarse)').matches
