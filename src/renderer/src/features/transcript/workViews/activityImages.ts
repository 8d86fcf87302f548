/*
 * Maps icon keys to image files and tells whether a given key has one, so that a caller can choose
 * between an image and another kind of icon.
 */
import { appLogos } from '@renderer/kit/assets/appLogos/appLogos'
import loomwell from '@renderer/kit/assets/loomwell-logo.png'
import type { ActivityIconKey } from '../activities/toolCopy/toolActivityCopy'
import gmail from './icons/gmail.svg'
import googleCalendar from './icons/googleCalendar.svg'
import googleDocs from './icons/googleDocs.svg'
import googleDrive from './icons/googleDrive.svg'
import googleSheets from './icons/googleSheets.svg'
import sharepoint from './icons/sharepoint.svg'
import slack from './icons/slack.svg'

const { google, microsoft, notion, outlook, pexels } = appLogos

/** Marks of other services, in the colours that their owners gave them. */
export const ACTIVITY_IMAGES = {
  gmail,
  google,
  googleCalendar,
  googleDocs,
  googleDrive,
  googleSheets,
  loomwell,
  microsoft,
  notion,
  outlook,
  pexels,
  sharepoint,
  slack,
} satisfies Partial<Record<ActivityIconKey, string>>

export type ActivityImageKey = keyof typeof ACTIVITY_IMAGES

/**
 * Asks for own properties only, so an inherited name such as "toString" isn't taken for an image.
 * A key that passes is narrowed and can index the record directly.
 */
export const isActivityImage = (iconKey: string): iconKey is ActivityImageKey =>
  Object.hasOwn(ACTIVITY_IMAGES, iconKey)
