/** Headers in any form that the platform takes: a header object, pairs, or a record. */
export type HeaderSource = ConstructorParameters<typeof Headers>[0]

/** Headers of a JSON request; a given token always wins over the caller's own authorization. */
export function buildJsonHeaders(accessToken?: string, headers?: HeaderSource): Headers {
  const result = new Headers(headers)
  if (!result.has('Content-Type')) result.set('Content-Type', 'application/json')
  if (accessToken) result.set('Authorization', `Bearer ${accessToken}`)
  return result
}

/** Headers of a form request, whose content type the platform sets; the extra headers win over the token. */
export function buildBearerHeaders(accessToken?: string, extraHeaders?: HeaderSource): Headers {
  const result = new Headers(extraHeaders)
  if (accessToken && !result.has('Authorization')) {
    result.set('Authorization', `Bearer ${accessToken}`)
  }
  return result
}
