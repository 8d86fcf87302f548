/*
 * Runs the memory of `createBrandings` against a started test deployment, to see when it asks
 * again.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { systemClock } from '@shared/time/clock'
import { createBrandings, DEFAULT_BRANDING } from './branding'

const deployment = await startDeployment({ name: ' Northlight ', logo: '<svg/>' })

it('asks each deployment once, until something has changed', async () => {
  const { origin, settings, traffic } = deployment
  const webCommands = () => Promise.reject(new Error('Not needed.'))
  const brandings = createBrandings({ clock: systemClock, webCommands })
  // The refusal yields the default branding, which is not kept, so the next call asks again.
  deployment.faults.add({ path: '/v1/deployment', answer: { status: 404 } })
  expect(await brandings.fetchDeploymentBranding(origin)).toEqual(DEFAULT_BRANDING)

  const northlight = {
    displayName: 'Northlight',
    logoUrl: `${origin}/branding/logo.svg`,
    resolved: true,
  }
  expect(await brandings.fetchDeploymentBranding(origin)).toEqual(northlight)
  expect(await brandings.fetchDeploymentBranding(`${origin}/`)).toEqual(northlight)
  // Three calls make two requests: the refused one and its successor. The address with a slash at
  // its end finds the same entry.
  expect(traffic.to('GET', '/v1/deployment')).toHaveLength(2)

  settings.name = 'Southlight'
  // Without this the kept 'Northlight' would come back.
  brandings.clearBrandingCache()
  expect(await brandings.fetchDeploymentBranding(origin)).toMatchObject({
    displayName: 'Southlight',
  })
})
