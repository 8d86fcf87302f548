/** Whether a text leads to the web. Anything else, followed as a link, could run as part of our page. */
export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text)

/** Whether two addresses lead to different servers. An unfinished one leads nowhere yet. */
export function isOtherServer(one: string, other: string): boolean {
  const [from, to] = [one, other]
    .map((text) => text.trim())
    .map((text) => URL.canParse(text) && new URL(text))
  return Boolean(from && to && from.origin !== to.origin)
}
