/** One slash, and then nothing that a browser takes for the address of another server. */
const WITHIN = /^\/(?![/\\\s])/

/** Where the address wants to go after signing in, if that is a place within the program. */
export function redirectTarget(locationSearch: string): string | null {
  const target = new URLSearchParams(locationSearch).get('redirect')
  return target && WITHIN.test(target) ? target : null
}
