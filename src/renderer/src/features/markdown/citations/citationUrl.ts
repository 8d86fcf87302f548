const CREDENTIAL_KEYS =
  /^(token|access_token|auth|api_?key|key|signature|sig|password|secret|credential)$/i

/** Whether a citation may be opened and stored with this address: a web address that carries no secret. */
export function isSafeCitationUrl(address: string | undefined): boolean {
  if (!address || !URL.canParse(address)) return false
  const { protocol, username, password, searchParams } = new URL(address)
  return (
    /^https?:$/.test(protocol) &&
    !username &&
    !password &&
    !Array.from(searchParams.keys()).some((name) => CREDENTIAL_KEYS.test(name))
  )
}
