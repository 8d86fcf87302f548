import { isOverdue, withTimeLimit } from '@shared/async/timeLimit'
import { type Checked, exactly, listOf, text } from '@shared/json/checks'
import { createStore } from 'zustand/vanilla'
import { createSaving, type SaveOptions, type Saving } from '@renderer/kit/lib/createSaving'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createAdminApi } from '@renderer/services/loomwell/admin/adminApi'
import type { AdminInvite } from '@renderer/services/loomwell/admin/adminRecords'
import { isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import { type ChangePlace, createIntentKeys } from '@renderer/services/saving/intentKeys'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { keptValuesOf } from '@renderer/services/drafts/keptValues'
import {
  CHANGE_LIMIT_MS,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { parseAddresses, type Refusal, wordInvites, wordRefusals } from './inviteTexts'

/** Addresses that are still to be invited, with the keys of those that may have been invited already. */
const isInviteDraft = exactly({
  text,
  keys: listOf(exactly({ intent: text, key: text })),
})
type InviteDraft = Checked<typeof isInviteDraft>

const intentOf = (address: string, isEmailed: boolean) =>
  isEmailed ? `${address} by e-mail` : address
const addressOf = (intent: string) => intent.replace(/ .*/, '')

interface InvitingState {
  /** What was typed; undefined until it is known what was left from before. */
  readonly text: string | undefined
  /** Who was invited since the administrator came, the newest first. */
  readonly invited: readonly AdminInvite[]
}

interface InviteManner {
  sendsEmail: boolean
  /** False for older deployments, which refuse requests with a key. */
  takesKeys: boolean
}

export interface Inviting {
  readonly store: ReadableStore<InvitingState>
  readonly saving: Pick<Saving, 'store'>
  type(text: string): void
  /** Invites everybody who was typed, one after the other. Resolves with whether all of them were invited. */
  invite(manner: InviteManner): Promise<boolean>
  /** Has the outcome told there, until the returned function is called: then toasts tell it. */
  attend(tell: NonNullable<SaveOptions['tell']>): () => void
}

/** Invites people, also while the administrator is elsewhere. An address is kept until it was invited. */
export function createInviting(
  connection: Connection,
  saving: Saving = createSaving(connection.clock),
): Inviting {
  const { clock, session, transport } = connection
  const api = createAdminApi(transport)
  const kept = keptValuesOf<InviteDraft>(connection, 'invitations', isInviteDraft)
  const store = createStore<InvitingState>()(() => ({ text: undefined, invited: [] }))
  /** What was sent with a key, by address. */
  const places = new Map<string, ChangePlace>()
  /** What was listed before an attempt without a key, while nobody knows whether that has taken effect. */
  const unsettled = new Map<string, readonly AdminInvite[]>()
  let tell: SaveOptions['tell']

  void kept.read('new').then((drafts) => {
    const { text: left = '', keys = [] } = drafts.at(-1) ?? {}
    for (const unsettled of keys) places.set(addressOf(unsettled.intent), { unsettled })
    if (store.getState().text === undefined) store.setState({ text: left })
  })

  function keep() {
    const { text: typed = '' } = store.getState()
    const keys = [...places.values()].flatMap(({ unsettled }) => unsettled ?? [])
    kept.keep('new', typed.trim() ? { text: typed, keys } : null)
  }
  const type = (typed: string) => {
    store.setState({ text: typed })
    keep()
  }

  const create = (address: string, sendsEmail: boolean, idempotencyKey?: string) =>
    withTimeLimit(clock, CHANGE_LIMIT_MS, () =>
      api.createInvite(address, sendsEmail, {
        includeIdempotencyKey: idempotencyKey !== undefined,
        idempotencyKey,
      }),
    )

  /** What may have been done already is asked for again as it was, whoever sends invitations now. */
  function createWithKey(address: string, sendsEmail: boolean, listed: readonly AdminInvite[]) {
    const place = places.get(address) ?? {}
    places.set(address, place)
    const keys = createIntentKeys(place)
    const earlier = listed.filter(({ invited_email }) => invited_email.toLowerCase() === address)
    // Its key would only bring back an invitation that nobody can use any more.
    if (earlier.length > 0 && earlier.every(({ status }) => status !== 'pending')) keys.settle()
    const hasSentOther = place.unsettled?.intent === intentOf(address, !sendsEmail)
    const isEmailed = hasSentOther ? !sendsEmail : sendsEmail
    return keys.send(intentOf(address, isEmailed), (key) => {
      keep()
      return create(address, isEmailed, key)
    })
  }

  /** Looks for the invitation of an earlier attempt before there are two of them. */
  async function createWithoutKey(
    address: string,
    sendsEmail: boolean,
    listed: readonly AdminInvite[],
  ) {
    const before = unsettled.get(address)
    const isNew = ({ id, status }: AdminInvite) =>
      status === 'pending' && !before?.some((invite) => invite.id === id)
    const arrived =
      before && listed.find((each) => each.invited_email.toLowerCase() === address && isNew(each))
    try {
      const invite = arrived ?? (await create(address, sendsEmail))
      unsettled.delete(address)
      return invite
    } catch (failure) {
      if (isOutcomeUnknown(failure)) unsettled.set(address, before ?? listed)
      else unsettled.delete(address)
      throw failure
    }
  }

  async function inviteAll({ sendsEmail, takesKeys }: InviteManner): Promise<string> {
    const needsList = !takesKeys || [...places.values()].some((place) => place.unsettled)
    const listed = needsList
      ? await withTimeLimit(clock, CHANGE_LIMIT_MS, () => api.listInvites())
      : []
    const left = new Set(parseAddresses(store.getState().text ?? ''))
    const invited: AdminInvite[] = []
    const refusals: Refusal[] = []
    for (const address of left) {
      try {
        const invite = takesKeys
          ? await createWithKey(address, sendsEmail, listed)
          : await createWithoutKey(address, sendsEmail, listed)
        left.delete(address)
        invited.push(invite)
        store.setState((state) => ({ invited: [invite, ...state.invited] }))
        type([...left].join(', '))
      } catch (failure) {
        session.signal.throwIfAborted()
        refusals.push({ address, message: wordDeploymentFailure(failure) })
        // Whoever does not answer one request would keep all the others waiting, too.
        if (isOverdue(failure)) break
      }
    }
    if (refusals.length > 0) throw new Error(wordRefusals(refusals, invited.length > 0))
    return wordInvites(invited, sendsEmail)
  }

  return {
    store,
    saving,
    type,
    invite(manner) {
      let done = ''
      return saving.save(
        async () => {
          done = await inviteAll(manner)
        },
        { subject: 'Invitations', done: () => done, tell: (outcome) => tell?.(outcome) },
      )
    },
    attend(next) {
      tell = next
      if (!saving.store.getState().isSaving) store.setState({ invited: [] })
      return saving.attend()
    },
  }
}

/** The one of this window: whoever comes back finds what goes on. */
export const invitingOf = onePerConnection(createInviting)
