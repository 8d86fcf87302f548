export type PathParams = Readonly<Record<string, string>>

const segmentsOf = (path: string) => path.split('/').filter(Boolean)

/** As it stands, where it is no text in that form. */
function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/** What stands in an address for the ":names" of a pattern such as "workflows/:workflowId"; null when it doesn't fit. */
export function matchPath(pattern: string, pathname: string): PathParams | null {
  const wanted = segmentsOf(pattern)
  const given = segmentsOf(pathname).map(decoded)
  if (given.length !== wanted.length) return null
  const params: Record<string, string> = {}
  for (const [at, segment] of given.entries()) {
    const name = wanted[at]
    if (name?.startsWith(':')) params[name.slice(1)] = segment
    else if (name !== segment) return null
  }
  return params
}
