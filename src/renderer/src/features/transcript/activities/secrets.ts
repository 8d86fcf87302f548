const BEARER = /\bBearer\s+[\w.~+/=-]+/gi
const NAMED_SECRET =
  /\b(api[_-]?key|access[_-]?token|refresh[_-]?token|client[_-]?secret|password|secret)\s*[:=]\s*[^\s,;]+/gi
/** The middle part ends at its first possible dot, or a long run of dots would take quadratic time. */
const WEB_TOKEN = /\beyJ[\w-]{10,}\.[\w.-]{10}[\w-]*\.[\w.-]{10,}\b/g

/** What every secret has about it: most texts have not, and are not searched any further. */
const HINT = /bearer|key|token|secret|password|eyj/i

/** Masks what looks like a credential, so that a transcript can be shown to others. */
export const redactDisplaySecrets = (text: string): string =>
  HINT.test(text)
    ? text
        .replace(BEARER, 'Bearer [REDACTED]')
        .replace(NAMED_SECRET, '$1=[REDACTED]')
        .replace(WEB_TOKEN, '[REDACTED]')
    : text
