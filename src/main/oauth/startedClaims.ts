import { createHash } from 'node:crypto'
import { filledText, having, number, type Checked } from '@shared/json/checks'
import type { Clock } from '@shared/time/clock'
import { readJsonFile, writeJsonFile } from '../files/jsonFile'

/** Who began to connect an account, and at which deployment. */
export interface ClaimOwner {
  instanceId: string
  userId: string
}

/**
 * The accounts that people have begun to connect here. Anyone may make a link that ends a connect, and it would
 * join their account, so only these are followed. They outlive the program: it may be started anew, even by the link.
 */
export interface StartedClaims {
  /** Whoever is named first stays the owner: no deployment takes over a claim of another. */
  add(claimId: string, owner: ClaimOwner): void
  ownerOf(claimId: string): ClaimOwner | undefined
  /** The person has logged out there. */
  forget(instanceId: string): void
}

export const STARTED_CLAIMS_FILE = 'started-claims.json'

/** Far longer than a deployment waits, so that whoever comes back late hears at least that it is too late. */
const LIFETIME_MS = 24 * 60 * 60_000

const isStartedClaim = having({
  digest: filledText,
  instanceId: filledText,
  userId: filledText,
  startedAt: number,
})
type StartedClaim = Checked<typeof isStartedClaim>

/** The file is enough to recognise a claim, but not to use it. */
const digestOf = (claimId: string) => createHash('sha256').update(claimId).digest('hex')

export function createStartedClaims({
  path,
  clock,
}: {
  path: string
  clock: Clock
}): StartedClaims {
  let claims: readonly StartedClaim[] | null = null

  function read(): readonly StartedClaim[] {
    if (!claims) {
      const saved = readJsonFile(path)
      claims = Array.isArray(saved) ? saved.filter(isStartedClaim) : []
    }
    return claims.filter(({ startedAt }) => Math.abs(clock.now() - startedAt) < LIFETIME_MS)
  }
  function write(next: readonly StartedClaim[]) {
    claims = next
    try {
      writeJsonFile(path, next)
    } catch (error) {
      console.warn('[oauth] failed to save which accounts are being connected', error)
    }
  }
  const find = (claimId: string) => {
    const digest = digestOf(claimId)
    return read().find((claim) => claim.digest === digest)
  }

  return {
    add(claimId, { instanceId, userId }) {
      if (find(claimId)) return
      const digest = digestOf(claimId)
      write([...read(), { digest, instanceId, userId, startedAt: clock.now() }])
    },
    ownerOf: find,
    forget(instanceId) {
      const known = read()
      const others = known.filter((claim) => claim.instanceId !== instanceId)
      if (others.length < known.length) write(others)
    },
  }
}
