import { createTestHost } from '@loomwell/desktop-host/testing'
import { expect, it } from 'vitest'
import { createReadiness } from '../windows/readiness'
import { createDeepLinks } from './index'

it('holds a link for the page until it listens again after a reload', () => {
  const host = createTestHost()
  const readiness = createReadiness(host.bridge)
  const main = host.windows.create({ width: 800, height: 600 })
  readiness.follow(main)
  const { handleIncomingDeepLink } = createDeepLinks({
    scheme: 'loomwell',
    readiness,
    startedClaims: new Map(
      ['first', 'second', 'third', 'elsewhere'].map((claim) => [
        claim,
        claim === 'elsewhere' ? 'https://other.example/v1' : 'https://loomwell.example/v1',
      ]),
    ),
    getActiveBaseUrl: () => 'https://loomwell.example/v1',
    getMainWindow: () => main,
  })
  const follow = (claimId: string) =>
    handleIncomingDeepLink(`loomwell://integrations/microsoft/claim?claim_id=${claimId}`)

  main.note('app:renderer-ready')
  main.reload()
  follow('first')
  follow('second')
  follow('elsewhere')
  expect(main.sent).toEqual([])
  main.note('app:renderer-ready')
  follow('third')
  expect(main.sent).toEqual(
    ['second', 'third'].map((claimId) => [
      'integrations:claim',
      { provider: 'microsoft', claimId },
    ]),
  )
})
