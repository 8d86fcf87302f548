export type ReleaseChannel = 'stable' | 'unstable'

/** What a build calls itself towards the system, and where its updates come from. */
export interface ReleaseIdentity {
  appId: string
  productName: string
  /** The scheme of the links that open the program. */
  protocol: string
  /** The name of the directory that holds everything kept for a user. */
  userDataDir: string
  legacyUpdateFeedUrl: string
  updateFeedUrl: string
  updateChannel: string
  artifactPrefix: string
}

/** The signing generation of this build; a newer one cannot replace it without a manual download. */
export const SIGNING_GENERATION = 2

/** They are put in place by the build of a release, and absent while tests run the sources. */
declare const __RELEASE_CHANNEL__: string | undefined
declare const __RELEASE_SITE__: string | undefined
declare const __RELEASE_KEY__: string | undefined
const channelSetting = typeof __RELEASE_CHANNEL__ === 'undefined' ? '' : __RELEASE_CHANNEL__
const siteSetting = typeof __RELEASE_SITE__ === 'undefined' ? '' : __RELEASE_SITE__

export const RELEASE_SITE = (siteSetting || 'https://releases.loomwell.example').replace(
  /\/*$/,
  '/',
)

/** Its owner alone may offer updates to this build. */
export const RELEASE_KEY = typeof __RELEASE_KEY__ === 'undefined' ? '' : __RELEASE_KEY__

const STABLE_APP_ID = 'app.loomwell.desktop'
const UNSTABLE_APP_ID = `${STABLE_APP_ID}-unstable`

const RELEASE_IDENTITY: Readonly<Record<ReleaseChannel, ReleaseIdentity>> = {
  stable: {
    appId: STABLE_APP_ID,
    productName: 'Loomwell',
    protocol: 'loomwell',
    userDataDir: STABLE_APP_ID,
    legacyUpdateFeedUrl: `${RELEASE_SITE}updates/stable`,
    updateFeedUrl: `${RELEASE_SITE}updates/stable`,
    updateChannel: 'app-latest',
    artifactPrefix: 'Loomwell',
  },
  unstable: {
    appId: UNSTABLE_APP_ID,
    productName: 'Loomwell Unstable',
    protocol: 'loomwell-unstable',
    userDataDir: UNSTABLE_APP_ID,
    legacyUpdateFeedUrl: `${RELEASE_SITE}updates/unstable`,
    updateFeedUrl: `${RELEASE_SITE}updates/unstable`,
    updateChannel: 'app-unstable-latest',
    artifactPrefix: 'Loomwell-Unstable',
  },
}

export const normalizeReleaseChannel = (setting: unknown): ReleaseChannel =>
  setting === 'unstable' ? 'unstable' : 'stable'

const feedUrlForGeneration = (identity: ReleaseIdentity, generation: number): string =>
  generation === 2 ? `${identity.legacyUpdateFeedUrl}/g2` : identity.legacyUpdateFeedUrl

export const releaseIdentityFor = (
  channel: ReleaseChannel,
  generation: number = SIGNING_GENERATION,
): ReleaseIdentity => {
  const identity = RELEASE_IDENTITY[channel]
  return { ...identity, updateFeedUrl: feedUrlForGeneration(identity, generation) }
}

/** Whether this build is made for users, and not run where it is worked on. */
export const isReleaseBuild = channelSetting !== ''
const RELEASE_CHANNEL = normalizeReleaseChannel(channelSetting)
export const isUnstableRelease = RELEASE_CHANNEL === 'unstable'
export const releaseIdentity = releaseIdentityFor(RELEASE_CHANNEL)
