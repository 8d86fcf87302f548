const SCHEME = /^bearer\s+/i
const SPECIAL = /[$()*+.?[\\\]^{|}]/g
const NOT_ASCII = /[^\u0020-\u007e]/g

/** As it was typed, and as servers write it when they repeat a whole request. */
function writingsOf(secret: string): string[] {
  const json = JSON.stringify(secret).slice(1, -1)
  const ascii = json.replace(
    NOT_ASCII,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
  return [secret, json, ascii]
}

/** A text that repeats none of the secrets, for messages about requests that carried them. */
export function withoutSecrets(text: string, secrets: readonly string[]): string {
  const forms = secrets
    // A token is a secret without the word before it, too.
    .map((secret) => secret.trim().replace(SCHEME, ''))
    .filter(Boolean)
    .flatMap(writingsOf)
    // The longer one first, or its end would remain.
    .sort((a, b) => b.length - a.length)
    .map((secret) => secret.replace(SPECIAL, String.raw`\$&`))
  return forms.length > 0 ? text.replace(new RegExp(forms.join('|'), 'g'), '[redacted]') : text
}
