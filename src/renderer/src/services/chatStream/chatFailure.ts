/*
 * Turns raw failure texts into sentences for people, and tells whether a failed sub-agent leaves
 * its turn running. `friendlyChatError` trims the text, looks for internal diagnostics and then
 * takes the first match in `WORDINGS`; `formatChatUiError` first makes a text of whatever was
 * caught. `isRecoverableDelegationFailure` works apart from these, on a text drawn from a string,
 * an error or another value. Except for the diagnostics, phrases and patterns are in lower case
 * and match only lower-cased input.
 */
import { isRecord } from '@shared/json/records'
import { formatLoomwellError } from '../loomwell/transport/errorWording'

export const chatAiServerErrorMessage = 'There was an error trying to reach the AI server.'
export const chatReplyLoadErrorMessage =
  'The turn ended, but its reply couldn’t be loaded. Reopen this Chat to refresh it.'
export const internalErrorMessage =
  'The agent couldn’t finish because an internal error interrupted the run.'
export const interruptedTurnErrorMessage =
  'The assistant was interrupted before it could complete this turn. Please retry the request.'
export const contextLengthErrorMessage =
  'This conversation has grown too large to process in a single turn. Start a new conversation, or ask for a narrower or summarized slice of the data instead of raw output.'
export const upstreamTimeoutMessage = 'The assistant took too long to respond. Please try again.'
export const upstreamErrorMessage =
  'The assistant is temporarily unavailable. Please try again in a moment.'
export const providerUnavailableMessage =
  "The assistant's model provider is unavailable. Please contact your administrator to check the provider configuration."

/**
 * Tested before the text is lower-cased, hence the `i` flag. One match replaces the whole text, so
 * that no query or stack trace reaches the reader.
 */
const INTERNAL_DIAGNOSTICS =
  /\b(?:psycopg(?:2)?|sqlalchemy)\.|https?:\/\/sqlalche\.me\/|\[SQL:|Traceback \(most recent call last\):/i

const CONTEXT_LENGTH_PATTERNS = [
  /\bmaximum context length\b/,
  /\bcontext_length_exceeded\b/,
  /\bprompt is too long\b/,
]

const UPSTREAM_TIMEOUT_PATTERNS = [
  /error_type['"]?\s*:\s*['"]?timeout/,
  /\bidle timeout\b/,
  /\btimeout error\b/,
]

/**
 * `badrequesterror` is broad: a context overflow can carry the same name, so the context patterns
 * have to stand earlier in `WORDINGS`.
 */
const PROVIDER_UNAVAILABLE_PATTERNS = [
  /\bllm provider not provided\b/,
  /\bprovider not provided\b/,
  /\bauthenticationerror\b/,
  /\bpermissiondeniederror\b/,
  /\bnotfounderror\b/,
  /\binvalid api key\b/,
  /\bbadrequesterror\b/,
  /docs\.litellm\.ai/,
]

/**
 * These catch what still carries an SDK name after the more telling rules. 'litellm fallback
 * failed: idle timeout' never gets this far, because the timeout patterns take it first.
 */
const RAW_SDK_ERROR_PATTERNS = [
  /\blitellm\b/,
  /\bapiconnectionerror\b/,
  /\bapitimeouterror\b/,
  /\bapistatuserror\b/,
  /\bratelimiterror\b/,
  /\binternalservererror\b/,
  /\bserviceunavailableerror\b/,
  /\bcontentpolicyviolationerror\b/,
]

const STREAM_CLOSED_PHRASES = [
  'response.failed',
  'responseerror',
  'stream closed with reason',
  'internal stream ended unexpectedly',
  'assistant stream stopped before completion',
  'chat stream ended before a final conversation',
]

const STALE_TURN_PHRASE = 'recovered stale running chat turn'

/**
 * The patterns are shared between calls, so none may have the `g` flag: `test` would then remember
 * a position from one text to the next.
 */
const matchesAny = (patterns: readonly RegExp[]) => (lowerCased: string) =>
  patterns.some((pattern) => pattern.test(lowerCased))

const containsAny = (phrases: readonly string[]) => (lowerCased: string) =>
  phrases.some((phrase) => lowerCased.includes(phrase))

/**
 * The word 'upstream' alone is not enough. 'upstream is busy: rate limited' passes through the
 * last pair, which needs both signs.
 */
function isUpstreamProviderError(lowerCased: string): boolean {
  return (
    lowerCased.includes('provider returned error') ||
    lowerCased.includes('temporarily rate-limited upstream') ||
    lowerCased.includes('temporarily rate limited upstream') ||
    (lowerCased.includes('upstream') &&
      (lowerCased.includes('rate-limit') || lowerCased.includes('rate limited')))
  )
}

/** The first match words the failure; what a relayed error quotes further on does not count. */
const WORDINGS: readonly [matches: (lowerCased: string) => boolean, message: string][] = [
  [containsAny([STALE_TURN_PHRASE]), interruptedTurnErrorMessage],
  [matchesAny(CONTEXT_LENGTH_PATTERNS), contextLengthErrorMessage],
  [matchesAny(UPSTREAM_TIMEOUT_PATTERNS), upstreamTimeoutMessage],
  [isUpstreamProviderError, upstreamErrorMessage],
  [containsAny(STREAM_CLOSED_PHRASES), chatAiServerErrorMessage],
  [matchesAny(PROVIDER_UNAVAILABLE_PATTERNS), providerUnavailableMessage],
  [matchesAny(RAW_SDK_ERROR_PATTERNS), upstreamErrorMessage],
]

/** What a person reads when a turn failed; a text of unknown shape is shown as it came. */
export function friendlyChatError(raw?: string | null): string {
  const failure = raw?.trim()
  // Null, undefined and blank text all end here, since trimming leaves nothing to judge.
  if (!failure) return chatAiServerErrorMessage
  if (INTERNAL_DIAGNOSTICS.test(failure)) return internalErrorMessage
  const lowerCased = failure.toLowerCase()
  // Where nothing matches, the trimmed text comes back in its original spelling, not the
  // lower-cased copy.
  return WORDINGS.find(([matches]) => matches(lowerCased))?.[1] ?? failure
}

/** The same for anything caught while a turn was followed. */
export const formatChatUiError = (failure: unknown): string =>
  friendlyChatError(formatLoomwellError(failure))

/**
 * Matched as substrings, so `launch_subagent` covers `launch_subagents` too. A tool name proves no
 * failure by itself; the caller asks for a second sign.
 */
const namesDelegationTool = containsAny([
  'launch_subagent',
  'launchagentrun',
  'wait_for_subagent',
  'wait_for_all_subagents',
  'waitforsubagent',
  'delegation_wait',
])
/**
 * One of these decides alone. `delegation_wait` stands in both lists and so needs no second sign.
 */
const namesStableDelegationCode = containsAny([
  'launch_not_admitted',
  'background_subagent_capacity_exhausted',
  'delegation_wait',
  'subagent_wait',
])
const saysRejected = containsAny([
  'failed',
  'rejected',
  'not admitted',
  'unavailable',
  'detached',
  'could not',
])

function jsonText(value: unknown): string {
  try {
    // `JSON.stringify` gives undefined for undefined, which is what an error without `detail`
    // passes in.
    return JSON.stringify(value) ?? ''
  } catch {
    return '' // A value that refers to itself has no JSON text.
  }
}

function failureText(failure: unknown): string {
  if (typeof failure === 'string') return failure
  if (!(failure instanceof Error)) return jsonText(failure)
  // An error cannot go through `jsonText` whole: its `message` is not enumerable and would be
  // lost. The code and the detail are added because either may hold the telling word.
  const { code, detail } = failure as Error & { code?: unknown; detail?: unknown }
  return [failure.message, code === undefined ? '' : String(code), jsonText(detail)].join(' ')
}

/** A sub-agent that could not be started or waited for: the turn itself carries on. */
export function isRecoverableDelegationFailure(failure: unknown): boolean {
  const text = failureText(failure).toLowerCase()
  // A record's own `recoverable` member settles this; only without one is the text searched, as
  // for JSON that arrived as a string. An explicit false still leaves the other way open: {
  // recoverable: false, message: 'wait_for_subagent was rejected' } counts through 'rejected'.
  const recoverable =
    isRecord(failure) && 'recoverable' in failure
      ? failure.recoverable === true
      : /["']recoverable["']\s*:\s*true/.test(text)
  return (
    namesStableDelegationCode(text) ||
    (namesDelegationTool(text) && (recoverable || saysRejected(text)))
  )
}
