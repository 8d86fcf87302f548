import { expect, it } from 'vitest'
import { normalizeReleaseChannel, releaseIdentityFor } from './releaseIdentity'

it('takes a build for unstable only when its setting says exactly that', () => {
  const channels = ['unstable', 'Unstable', 'beta', undefined].map(normalizeReleaseChannel)
  expect(channels).toEqual(['unstable', 'stable', 'stable', 'stable'])
})

it('reads updates from the feed of the build’s signing generation', () => {
  for (const channel of ['stable', 'unstable'] as const) {
    const legacy = releaseIdentityFor(channel, 1).updateFeedUrl
    expect(releaseIdentityFor(channel).updateFeedUrl).toBe(`${legacy}/g2`)
  }
})
