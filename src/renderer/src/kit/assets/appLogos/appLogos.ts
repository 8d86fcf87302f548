import anthropic from './anthropic.svg?no-inline'
import bedrock from './bedrock.svg?no-inline'
import deepseek from './deepseek.svg?no-inline'
import exa from './exa.svg'
import fireworks from './fireworks.svg?no-inline'
import github from './github.svg'
import google from './google.svg'
import jira from './jira.svg'
import kimi from './kimi.svg?no-inline'
import linear from './linear.svg'
import microsoft from './microsoft.svg'
import minimax from './minimax.svg?no-inline'
import notion from './notion.svg'
import openai from './openai.svg?no-inline'
import openrouter from './openrouter.svg?no-inline'
import outlook from './outlook.svg'
import pexels from './pexels.svg'
import replicate from './replicate.svg'
import resend from './resend.svg'
import telegram from './telegram.svg'

/**
 * Marks of other services, in the colours that their owners gave them. Those that only the administration shows
 * are files of their own, which the first window does not load.
 */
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
  anthropic,
  bedrock,
  deepseek,
  fireworks,
  kimi,
  minimax,
  openai,
  openrouter,
}

const isKnown = (appKey: string): appKey is keyof typeof appLogos => Object.hasOwn(appLogos, appKey)

/** The address of a picture, or null for an application without one. */
export const appLogoFor = (appKey: string | null | undefined): string | null =>
  appKey && isKnown(appKey) ? appLogos[appKey] : null
