import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { createTestHost } from '@loomwell/desktop-host/testing'
import { beforeEach, expect, it, vi } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { createStartedClaims } from '../oauth/startedClaims'
import { createDataFolder } from '../testing/program'
import { createReadiness } from '../windows/readiness'
import { createDeepLinks } from './index'

const HOUR = 60 * 60_000

const maria = { instanceId: 'northlight', userId: 'maria' }
const claimOf = (claimId: string, owner = maria) => [
  'integrations:claim',
  { provider: 'microsoft', claimId, ...owner },
]

let path: string
const clock = createTestClock()
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  path = join(createDataFolder(), 'claims.json')
})

/** The program, which remembers no more than what lies on the disk. */
function start() {
  const host = createTestHost()
  const readiness = createReadiness(host.bridge)
  const main = host.windows.create({ width: 800, height: 600 })
  readiness.follow(main)
  const startedClaims = createStartedClaims({ path, clock })
  const { handleIncomingDeepLink } = createDeepLinks({
    scheme: 'loomwell',
    readiness,
    startedClaims,
    getActiveId: () => 'northlight',
    getMainWindow: () => main,
  })
  const follow = (claimId: string) =>
    handleIncomingDeepLink(`loomwell://integrations/microsoft/claim?claim_id=${claimId}`)
  return { main, startedClaims, follow }
}

it('holds a link for the page until it listens again after a reload', () => {
  const { main, startedClaims, follow } = start()
  for (const claimId of ['first', 'second', 'third']) startedClaims.add(claimId, maria)
  startedClaims.add('elsewhere', { ...maria, instanceId: 'harbour' })

  main.note('app:renderer-ready')
  main.reload()
  follow('first')
  follow('second')
  follow('elsewhere')
  expect(main.sent).toEqual([])
  main.note('app:renderer-ready')
  follow('third')
  expect(main.sent).toEqual([claimOf('second'), claimOf('third')])
})

it('follows a link for a day to whoever began the connect, until they log out', async () => {
  const before = start()
  before.startedClaims.add('early', maria)
  await clock.advance(23 * HOUR)
  before.startedClaims.add('secret-claim', maria)
  before.startedClaims.add('secret-claim', { ...maria, userId: 'ines' })
  expect(readFileSync(path, 'utf8')).not.toContain('secret-claim')

  await clock.advance(HOUR)
  const { main, startedClaims, follow } = start()
  main.note('app:renderer-ready')
  for (const claimId of ['early', 'of-a-stranger', 'secret-claim']) follow(claimId)
  startedClaims.forget('northlight')
  follow('secret-claim')
  const after = start()
  after.main.note('app:renderer-ready')
  after.follow('secret-claim')
  expect([...main.sent, ...after.main.sent]).toEqual([claimOf('secret-claim')])
})
