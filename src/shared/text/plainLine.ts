/** Control characters, ends of lines, and what turns the direction of a text. */
export const UNSAFE_SIGNS = /[\p{Cc}\u061c\u200e\u200f\u2028-\u202e\u2066-\u2069]/gu

/** A name from elsewhere that cannot pass for another one, nor reach into the text around it. */
export const plainLine = (text: string): string => text.replace(UNSAFE_SIGNS, '').trim()
