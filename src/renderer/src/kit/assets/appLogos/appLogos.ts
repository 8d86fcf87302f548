import exa from './exa.svg'
import github from './github.svg'
import google from './google.svg'
import jira from './jira.svg'
import linear from './linear.svg'
import microsoft from './microsoft.svg'
import notion from './notion.svg'
import outlook from './outlook.svg'
import pexels from './pexels.svg'
import replicate from './replicate.svg'
import resend from './resend.svg'
import telegram from './telegram.svg'

/** Marks of other services, in the colours that their owners gave them. */
export const appLogos = {
  notion,
  jira,
  linear,
  github,
  exa,
  pexels,
  replicate,
  resend,
  google,
  microsoft,
  outlook,
  telegram,
}

const isKnown = (appKey: string): appKey is keyof typeof appLogos => Object.hasOwn(appLogos, appKey)

/** The address of a picture, or null for an application without one. */
export const appLogoFor = (appKey: string | null | undefined): string | null =>
  appKey && isKnown(appKey) ? appLogos[appKey] : null
