import { recordOf, textOf } from '../json/records'
import { plainLine } from '../text/plainLine'

/** What a deployment without a name of its own is called. */
export const DEFAULT_DISPLAY_NAME = 'Loomwell'

/** How a deployment presents itself; null stands for the product's own logo. */
export function parseBranding(answer: unknown, baseUrl: string) {
  const { display_name, logo_url } = recordOf(answer)
  const logo = textOf(logo_url)?.trim()
  return {
    displayName: plainLine(textOf(display_name) ?? '') || DEFAULT_DISPLAY_NAME,
    logoUrl: logo ? absoluteUrl(logo, new URL(baseUrl).origin) : null,
  }
}

const absoluteUrl = (url: string, origin: string): string =>
  URL.canParse(url, origin) ? new URL(url, origin).href : url
