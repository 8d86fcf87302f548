/*
 * Checks which screen follows from the rosters that are pushed to the window and from what the
 * person chose meanwhile. `rebind` folds one change after another into a binding, beginning with
 * `initialBinding`, and `screenOf` reads the screen from the result. The order of the changes is
 * the point of most rows: the same roster can open the workspace or leave it closed, depending on
 * what came before.
 */
import { describe, expect, it } from 'vitest'
import type { ActiveSessionIdentity, PublicInstance, PublicRoster } from '@shared/bridge'
import { initialBinding, rebind, screenOf, type Binding } from './rosterBinding'

/**
 * `signedIn` says that a sign-in is saved, not that its session has arrived.
 */
const instance = (id: string, signedIn: boolean): PublicInstance => ({
  id,
  signedIn,
  baseUrl: `https://${id}.example/v1`,
  displayName: id,
})
/**
 * Her `id` is what the screen's `signedIn.user` is matched against.
 */
const maria: ActiveSessionIdentity = {
  id: 'maria',
  email: 'maria@a.example',
  full_name: 'Maria',
  role: 'member',
  is_active: true,
  created_at: '2026-01-01T00:00:00Z',
  timezone: null,
  chat_suggestions_enabled: true,
}
/**
 * By default the roster brings no token and no identity. So `roster('a')` means a saved sign-in
 * whose session is still awaited, while `roster('new')` has nobody to wait for.
 */
const roster = (activeId: string | null, changes: Partial<PublicRoster> = {}): PublicRoster => ({
  instances: [instance('a', true), instance('b', true), instance('new', false)],
  activeId,
  activeAccessToken: null,
  activeIdentity: null,
  ...changes,
})
/**
 * A session comes as token and identity together. Another token stands for a later sign-in of the
 * same person.
 */
const withSession = (activeId: string, activeAccessToken = 'token') =>
  roster(activeId, { activeAccessToken, activeIdentity: maria })

/**
 * Changes are partial: what one leaves out stays as the changes before it made it.
 */
const screenAfter = (...changes: Partial<Binding>[]) =>
  screenOf(changes.reduce(rebind, initialBinding))

describe('the screen for a roster', () => {
  it.each([
    ['no deployment', roster(null), { step: 'connect' }],
    ['one that is not listed', roster('gone'), { step: 'connect', instance: null }],
    ['one whose session is on its way', roster('a'), { step: 'checking_session', awaited: 'a' }],
    ['one that nobody signed in to', roster('new'), { step: 'signin', awaited: null }],
    [
      'a session',
      withSession('a'),
      {
        step: 'signin',
        signedIn: { instanceId: 'a', accessToken: 'token', user: { id: 'maria' } },
      },
    ],
  ])('%s', (_, pushed, screen) => {
    // `signedIn: null` is the default for the rows, and the last one overrides it through the
    // spread. Fields that a row doesn't name are not compared.
    expect(screenAfter({ roster: pushed })).toMatchObject({ signedIn: null, ...screen })
  })
})

describe('what a person chose', () => {
  // 'unreachable' gives way to a late session of the same deployment, but 'recovery' holds against
  // it.
  const failed = { detour: { kind: 'unreachable', instanceId: 'a' } } as const
  const left = { detour: { kind: 'recovery', instanceId: 'a' } } as const
  const form = { detour: { kind: 'form' } } as const
  const signingIn = {
    detour: { kind: 'signingIn', instanceId: 'a', isHandedOver: false },
  } as const
  // The address form is open while a deployment is being added from 'a', and no provisional entry
  // exists yet.
  const adding = { adding: { originId: 'a', provisionalId: null }, ...form }

  // Each row has a name, the changes in order, the expected step and whether a session shows. The
  // step alone would not do: 'signin' is also where it rests when somebody is signed in. In the
  // last two rows, 'token' equals the ended token and is ignored, while 'next' differs and counts.
  it.each([
    [
      'a late session opens the workspace',
      [{ roster: roster('a') }, failed, { roster: withSession('a') }],
      'signin',
      true,
    ],
    [
      'but not for somebody who would not wait',
      [{ roster: roster('a') }, left, { roster: withSession('a') }],
      'connection_failed',
      false,
    ],
    [
      'until they turn to another deployment',
      [{ roster: roster('a') }, left, { roster: withSession('b') }],
      'signin',
      true,
    ],
    [
      'a session never pushes the address form aside',
      [{ roster: roster('a') }, adding, { roster: withSession('a') }],
      'connect',
      false,
    ],
    [
      'and is there when the form is closed',
      [{ roster: roster('a') }, adding, { roster: withSession('a') }, { adding: null, ...failed }],
      'signin',
      true,
    ],
    ['signing in waits on its own screen', [{ roster: roster('a') }, signingIn], 'signin', false],
    [
      'and ends with the session',
      [{ roster: roster('a') }, signingIn, { roster: withSession('a') }, { roster: roster('a') }],
      'checking_session',
      false,
    ],
    [
      'whoever signed out stays out, whatever an old roster says',
      [{ roster: withSession('a') }, { endedToken: 'token' }, { roster: withSession('a') }],
      'signin',
      false,
    ],
    [
      'until they sign in again',
      [{ roster: withSession('a') }, { endedToken: 'token' }, { roster: withSession('a', 'next') }],
      'signin',
      true,
    ],
  ] as const)('%s', (_, changes, step, isSignedIn) => {
    const screen = screenAfter(...changes)
    expect([screen.step, screen.signedIn !== null]).toEqual([step, isSignedIn])
  })

  it('ends adding a deployment when somebody signs in there, or turns elsewhere', () => {
    const added = { adding: { originId: 'a', provisionalId: 'new' }, detour: null }
    // Begins on the provisional entry 'new', pushes one more roster and returns what is left of
    // `adding`.
    const after = (pushed: PublicRoster) =>
      [{ roster: roster('new') }, added, { roster: pushed }].reduce(rebind, initialBinding).adding
    // The same roster again changes nothing; a session on 'new', or 'b' becoming active, ends it.
    expect(after(roster('new'))).toEqual(added.adding)
    expect(after(withSession('new'))).toBeNull()
    expect(after(roster('b'))).toBeNull()
  })

  it('gives the form back when a new sign-in is refused, not when the one before ends', () => {
    // One deployment whose saved sign-in comes or goes, without a session in either case.
    const pushed = (signedIn: boolean) => ({
      roster: roster('a', { instances: [instance('a', signedIn)] }),
    })
    const handedOver = { detour: { ...signingIn.detour, isHandedOver: true } }
    const isWaiting = (...changes: Partial<Binding>[]) =>
      changes.reduce(rebind, initialBinding).detour !== null
    // The sign-in drops before the new one was handed over, so it is the old one that ended and
    // the wait goes on. After the handover, the same drop means a refusal and clears the detour.
    expect(isWaiting(pushed(true), signingIn, pushed(false))).toBe(true)
    expect(isWaiting(pushed(true), signingIn, handedOver)).toBe(true)
    expect(isWaiting(pushed(true), signingIn, handedOver, pushed(false))).toBe(false)
  })
})
