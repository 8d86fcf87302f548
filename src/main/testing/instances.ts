import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { SAMPLE_PASSWORD } from '@loomwell/sample-deployment'
import type { EventFrame, PublicRoster } from '@shared/bridge'
import { authLoginBody, authPaths } from '@shared/loomwellProtocol'
import { atEnd } from '@shared/testing/atEnd'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { KeychainUnavailableError } from '../files/secrets'
import { createInstances, ROSTER_FILE, type Instances } from '../instances'
import { httpJson, serverApiBaseUrl } from '../loomwellClient/transport'
import { waitUntil } from './waitUntil'

/** The real roster and sessions over a temporary directory, with a keychain that can be taken away. */
export interface TestInstances extends Instances {
  clock: TestClock
  keychain: { works: boolean; isLocked: boolean; hasLostKey: boolean }
  /** What windows were told, the newest last. */
  rosters: PublicRoster[]
  frames: EventFrame[]
  /** Instances whose local folders were disconnected, in order. */
  revoked: string[]
  /** Instances whose person has logged out. */
  forgotten: string[]
  /** Lets a test keep the disconnecting waiting. */
  revocation: { done: Promise<void> }
  /** From now on the roster file cannot be written. */
  breakDisk(): void
  /** The refresh token in the roster file. */
  savedToken(instanceId: string): string | null
  /** Connects to the deployment and signs a person in; resolves once the session is live. */
  signIn(deployment: SampleDeployment, email: string): Promise<string>
}

const decode = (hex: string) => Buffer.from(hex, 'hex').toString()

export function createTestInstances(): TestInstances {
  const folder = mkdtempSync(join(tmpdir(), 'instances-'))
  const rosterPath = join(folder, ROSTER_FILE)
  const clock = createTestClock()
  const keychain = { works: true, isLocked: false, hasLostKey: false }
  const rosters: PublicRoster[] = []
  const frames: EventFrame[] = []
  const revoked: string[] = []
  const forgotten: string[] = []
  const revocation = { done: Promise.resolve() }

  const instances = createInstances({
    rosterPath,
    clock,
    secrets: {
      async encryptSecret(text) {
        if (!keychain.works) throw new Error('The keychain is locked')
        return Buffer.from(text).toString('hex')
      },
      async decryptSecret(hex) {
        if (keychain.isLocked) throw new KeychainUnavailableError('The keychain is locked')
        if (keychain.hasLostKey) throw new Error('Unsupported state or unable to authenticate data')
        return decode(hex)
      },
    },
    async revokeLocalFolders(instanceId) {
      revoked.push(instanceId)
      await revocation.done
    },
    forgetPerson: (instanceId) => forgotten.push(instanceId),
    pushRoster: (roster) => rosters.push(roster),
    pushFrame: (frame) => frames.push(frame),
  })
  const { rosterActions, issuers, sessions } = instances
  atEnd(() => {
    void sessions.stopAllSessions(0)
    rmSync(folder, { recursive: true, force: true })
  })

  return {
    ...instances,
    clock,
    keychain,
    rosters,
    frames,
    revoked,
    forgotten,
    revocation,
    breakDisk() {
      rmSync(rosterPath, { force: true })
      mkdirSync(rosterPath)
    },
    savedToken(instanceId) {
      const { instances: saved } = JSON.parse(readFileSync(rosterPath, 'utf8'))
      const hex = saved.find(({ id }: { id: string }) => id === instanceId)?.encryptedCredentials
      return hex ? decode(hex) : null
    },
    async signIn(deployment, email) {
      const { id, baseUrl } = await rosterActions.add(deployment.origin)
      const body = authLoginBody({ email, password: SAMPLE_PASSWORD })
      const answer = await httpJson(baseUrl, 'POST', authPaths.login, { body })
      issuers.note(serverApiBaseUrl(deployment.origin), answer)
      const { tokens } = answer as { tokens: { refresh_token: string } }
      await rosterActions.storeRefreshToken(tokens.refresh_token)
      await waitUntil(() => sessions.getSessionAccessToken(id))
      return id
    },
  }
}
