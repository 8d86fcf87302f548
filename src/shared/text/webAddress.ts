/** Whether a text leads to the web. Anything else, followed as a link, could run as part of our page. */
export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text)
