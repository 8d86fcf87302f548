/**
 * Whether people point with their fingers. Nothing shows under a pointer then, and the keyboard covers half of the
 * page. Beside a mouse or a touchpad, a touch screen changes nothing.
 */
export const usesTouch = (): boolean => matchMedia('(pointer: coarse)').matches
