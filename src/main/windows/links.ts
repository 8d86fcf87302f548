const WEB = ['http:', 'https:']
const WEB_AND_MAIL = [...WEB, 'mailto:']

const hasScheme = (url: string, schemes: readonly string[]) =>
  URL.canParse(url) && schemes.includes(new URL(url).protocol)

/** Whether the link names a place on the web, which the user's browser can show. */
export const isWebLink = (url: string): boolean => hasScheme(url, WEB)

/** Whether a link in a page may leave the program: to the browser, or to the mail program. */
export const mayLeaveProgram = (url: string, role: string): boolean =>
  hasScheme(url, role === 'chat' ? WEB : WEB_AND_MAIL)
