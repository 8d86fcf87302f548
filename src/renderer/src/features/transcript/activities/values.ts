import { redactDisplaySecrets } from './secrets'

/** Control characters except tab, line feed and carriage return. */
const CONTROL_CHARACTERS = /[^\P{Cc}\t\n\r\x80-\x9f]/gu
const DATE = /^\d{4}-\d{2}-\d{2}$/
const ISO_TIME = /^\d{4}-\d{2}-\d{2}(?:T|$)/

export const MAX_ACTIVITY_TEXT_LENGTH = 1000

const withoutControls = (text: string): string => text.replace(CONTROL_CHARACTERS, '')

/** The text without white space around it; empty for anything but a text. */
export const trimmedText = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : ''

export const stringField = (value: unknown): string =>
  typeof value === 'string' ? withoutControls(value).trim() : ''

/** Words that name a kind or state come with hyphens, blanks or underscores, in any letter case. */
export const wordKey = (value: unknown): string =>
  stringField(value).toLowerCase().replace(/[-\s]/g, '_')

/** A text fit to be shown: cleaned, trimmed, masked, then cut. */
export function safeText(value: unknown, limit?: number): string | undefined {
  const text = stringField(value)
  return text ? redactDisplaySecrets(text).slice(0, limit) : undefined
}

/** A piece of a longer text, such as white space alone, that is joined with its neighbours. */
export const safeJoinableChunkText = (value: unknown, limit?: number): string | undefined =>
  typeof value === 'string'
    ? redactDisplaySecrets(withoutControls(value)).slice(0, limit) || undefined
    : undefined

export function safeChunkText(value: unknown, limit?: number): string | undefined {
  const chunk = safeJoinableChunkText(value, limit)
  return chunk?.trim() ? chunk : undefined
}

export const nullableString = (value: unknown): string | null => safeText(value, 500) ?? null

/** A number, or a text that reads as one. */
export function finiteNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

export function integerField(value: unknown): number | undefined {
  const number = finiteNumber(value)
  return Number.isInteger(number) ? number : undefined
}

export function boundedInteger(value: unknown, min: number, max: number): number | undefined {
  const number = integerField(value)
  return number !== undefined && number >= min && number <= max ? number : undefined
}

export function safeDateOnly(value: unknown): string | undefined {
  const date = safeText(value, 10)
  return date && DATE.test(date) ? date : undefined
}

export function safeTimestamp(value: unknown): string | null {
  const time = safeText(value, 100)
  return time && ISO_TIME.test(time) && !Number.isNaN(Date.parse(time)) ? time : null
}
