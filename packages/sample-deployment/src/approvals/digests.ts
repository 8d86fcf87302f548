import { sha256 } from '../sha256.ts'

export type Fields = Record<string, unknown>

/** What stands before a hashed value. Clients know the same texts, so they never change. */
const tagOf = (owner: 'child' | 'main', part: string) => `loomwell.${owner}-knowledge.${part}.v1`

/** A value as the one text that it has, whatever order its members were written in. */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const members = Object.entries(value)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, member]) => `${JSON.stringify(name)}:${canonical(member)}`)
  return `{${members.join(',')}}`
}

export const digestOf = (value: unknown): string => sha256(canonical(value))
export const prefixedDigestOf = (value: unknown): string => `sha256:${digestOf(value)}`

interface Parts {
  child: 'intent' | 'preview' | 'review' | 'envelope'
  main: 'intent' | 'preview' | 'review' | 'descriptor' | 'proposal' | 'envelope'
}
/** The digest of one part of a knowledge plan, which no other part can have. */
export const planDigest = <Owner extends keyof Parts>(
  owner: Owner,
  part: Parts[Owner],
  value: unknown,
): string => sha256(`${tagOf(owner, part)}\0${canonical(value)}`)
