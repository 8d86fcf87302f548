/*
 * Reads the paged list of tools that workflow steps may use and joins it into one ToolChoices. For
 * each page, choicesOf checks the settings that every page repeats and merges them with those of
 * the page before, while the connectors are gathered in a map until a page has no further cursor.
 * A switch stays on only if no page turns it off, whereas differing providers or families stop the
 * reading. A deployment without the list gives NO_TOOL_CHOICES instead of a failure.
 */
import {
  type Checked,
  filledText,
  flag,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  where,
} from '@shared/json/checks'
import { isRecord, type JsonRecord, textOf } from '@shared/json/records'
import { formQuery } from '@shared/loomwellProtocol'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { admit, InvalidAnswerError } from '../invalidAnswer'
import { isNotOffered, type LoomwellTransport } from '../transport'
import { INTEGRATION_FAMILIES } from './integrationFamilies'

const maybeText = nullable(text)

const isConnector = having({
  id: filledText,
  label: filledText,
  available: flag,
  reason: maybeText,
})
/** A connected tool server. */
type ConnectorChoice = Checked<typeof isConnector>

const isIdentity = where(text, (value) => /^[0-9a-f]{64}$/.test(value))
/**
 * A provider that is available must name its identity; one that is not may have null there.
 */
const isEmailProvider = where(
  having({
    id: oneOf(['gmail', 'outlook']),
    label: filledText,
    available: flag,
    email: maybeText,
    /** Names the one account from which a step may send. */
    identity: nullable(isIdentity),
    reason: maybeText,
  }),
  ({ available, identity }) => !available || identity !== null,
)
export type EmailProviderChoice = Checked<typeof isEmailProvider>
/**
 * Exactly one Gmail and one Outlook entry, in either order. The length matters too: gmail,
 * outlook, gmail has two different ids but three rows.
 */
const isEmailProviders = where(
  listOf(isEmailProvider),
  (providers) => new Set(providers.map(({ id }) => id)).size === 2 && providers.length === 2,
)

const isFamily = having({
  key: filledText,
  provider: filledText,
  connected: flag,
  supports_write: flag,
})
type FamilyChoice = Checked<typeof isFamily>
const knownFamilies: ReadonlySet<string> = new Set(INTEGRATION_FAMILIES.map(({ key }) => key))
/**
 * Only known keys must be unique. A repeated unknown key does no harm, because familiesOf drops it
 * anyway.
 */
const areFamilies = where(listOf(isFamily), (families) => {
  const keys = families.map(({ key }) => key).filter((key) => knownFamilies.has(key))
  return new Set(keys).size === keys.length
})

const MAX_CONNECTORS = 100
const isPage = having({
  items: listOf(isConnector, MAX_CONNECTORS),
  next_cursor: nullable(filledText),
})

/** What a deployment lets the steps of workflows use. */
export interface ToolChoices {
  /** False for deployments that have no such list. */
  isSupported: boolean
  connectors: readonly ConnectorChoice[]
  /**
   * True only if every page read said so.
   */
  webSearch: boolean
  analysis: boolean
  /** Null where steps cannot send e-mail. */
  email: EmailChoices | null
  /** Null where they are not told apart yet. */
  families: readonly FamilyChoice[] | null
}

export interface EmailChoices {
  isAvailable: boolean
  reason: string | null
  /** Gmail comes first. Null where the account cannot be chosen. */
  providers: readonly EmailProviderChoice[] | null
}

/**
 * The same object is returned each time, so it must not be changed in place.
 */
export const NO_TOOL_CHOICES: ToolChoices = {
  isSupported: false,
  connectors: [],
  webSearch: false,
  analysis: false,
  email: null,
  families: null,
}

/**
 * Ten full pages of 100 make 1000 connections; a tenth page that still names a next one ends in a
 * refusal.
 */
const MAX_PAGES = 10
const UNREADABLE = 'The Workflow MCP connection list could not be read safely.'

/** Reads the whole list. Every page repeats what is not listed; they have to agree. */
export async function readToolChoices(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  signal: AbortSignal,
): Promise<ToolChoices> {
  const connectors = new Map<string, ConnectorChoice>()
  const cursors = new Set<string>()
  let before: ToolChoices | null = null
  let cursor: string | undefined

  for (let count = 0; count < MAX_PAGES; count += 1) {
    const query = formQuery({ limit: MAX_CONNECTORS, cursor })
    let answer: unknown
    try {
      answer = await fetchLoomwellJson(`/workflow-tool-choices${query}`, { signal })
    } catch (failure) {
      // Only the first request may find that there is no list. Later, part of it has been read,
      // and an empty result would hide the failure.
      if (!before && isNotOffered(failure)) return NO_TOOL_CHOICES
      throw failure
    }
    // Holds for later pages as well: the connectors gathered until then are dropped.
    if (!isRecord(answer) || answer.supported !== true) return NO_TOOL_CHOICES
    const choices = choicesOf(answer, before)
    const { items, next_cursor } = admit(answer, isPage, UNREADABLE)
    for (const item of items) {
      // Without this the map would quietly replace the earlier connector of the same id.
      if (connectors.has(item.id)) throw new InvalidAnswerError(UNREADABLE)
      connectors.set(item.id, item)
    }
    if (next_cursor === null) return { ...choices, connectors: [...connectors.values()] }
    // A cursor that comes back would lead round in a circle through pages already read.
    if (cursors.has(next_cursor)) throw new InvalidAnswerError(UNREADABLE)
    cursors.add(next_cursor)
    cursor = next_cursor
    before = choices
  }
  throw new InvalidAnswerError(
    'Too many MCP connections to list safely. Reduce the number of connected MCPs and retry.',
  )
}

function choicesOf(page: JsonRecord, before: ToolChoices | null): ToolChoices {
  const providers = providersOf(page.email_send_providers)
  const families = familiesOf(page.integration_families)
  // Somebody has connected or removed an account in between; the next try reads it as it is then.
  if (before?.email && !hasSameContent(providers, before.email.providers)) {
    throw new Error('Workflow email provider choices changed while listing connections.')
  }
  // Families are compared even when null, so a list that appears or vanishes between pages is
  // refused too.
  if (before && !hasSameContent(families, before.families)) {
    throw new Error('Workflow integration choices changed while listing connections.')
  }
  // On the first page known is undefined and does not count against it. Later a false stays false:
  // known false and a page that says true give false.
  const isOffered = (name: string, known?: boolean) => page[name] === true && known !== false
  const email: EmailChoices = {
    isAvailable: isOffered('email_send_available', before?.email?.isAvailable),
    reason: textOf(page.email_send_reason) ?? before?.email?.reason ?? null,
    providers,
  }
  // A null email before means that an earlier page ruled out sending, so it stays null for the
  // rest.
  const sendsEmail = isOffered('email_send_supported', before ? before.email !== null : undefined)
  return {
    isSupported: true,
    connectors: [],
    webSearch: isOffered('web_search_supported', before?.webSearch),
    analysis: isOffered('analysis_supported', before?.analysis),
    email: sendsEmail ? email : null,
    families,
  }
}

function providersOf(value: unknown): readonly EmailProviderChoice[] | null {
  if (value === undefined) return null
  const refusal = 'Workflow email provider choices could not be read safely.'
  // Sorting puts gmail before outlook and lets pages be compared whatever order they came in. The
  // ids differ by now, so no tie needs handling.
  return admit(value, isEmailProviders, refusal).toSorted((a, b) => (a.id < b.id ? -1 : 1))
}

function familiesOf(value: unknown): readonly FamilyChoice[] | null {
  // Only a missing field means that families are not told apart; whatever else is there has to
  // pass the check.
  if (value === undefined) return null
  const refusal = 'Workflow integration choices could not be read safely.'
  return admit(value, areFamilies, refusal).filter(({ key }) => knownFamilies.has(key))
}
