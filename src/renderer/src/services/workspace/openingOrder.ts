let last = 0

/** A place for what is opened beside the page now. Of all that is open, the highest is seen. */
export const nextOpening = (): number => (last += 1)
