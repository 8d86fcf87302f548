const SCHEME = /^bearer\s+/i
const SPECIAL = /[$()*+.?[\\\]^{|}]/g

/** A text that repeats none of the secrets, for messages about requests that carried them. */
export function withoutSecrets(text: string, secrets: readonly string[]): string {
  const forms = secrets
    // A token is a secret without the word before it, too.
    .map((secret) => secret.trim().replace(SCHEME, ''))
    .filter(Boolean)
    // The longer one first, or its end would remain.
    .sort((a, b) => b.length - a.length)
    .map((secret) => secret.replace(SPECIAL, String.raw`\$&`))
  return forms.length > 0 ? text.replace(new RegExp(forms.join('|'), 'g'), '[redacted]') : text
}
