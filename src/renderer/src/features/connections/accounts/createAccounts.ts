/*
 * Connects Google and Microsoft accounts through the person's browser and keeps the stored
 * statuses in step with the outcome. A connect runs as a browser visit that waits for its account,
 * while a link back into the program comes in separately through finish, with a claim id. If a
 * visit for that provider is still under way, finish just leaves the id in a shared map, and
 * connect takes it up should its own wait fail; otherwise finish claims at once. A failure that
 * does not settle the matter is checked against freshly read statuses before an error is told.
 */
import type { IntegrationClaim, ReturningClaim } from '@shared/bridge'
import { type BrowserVisits, wordVisitFailure } from '@renderer/services/saving/browserVisits'
import {
  startGoogleIntegrationConnect,
  startMicrosoftIntegrationConnect,
} from '@renderer/services/loomwell/integrations/connectAccount'
import type { IntegrationClient } from '@renderer/services/loomwell/integrations/integrationClient'
import type {
  IntegrationConnectionStatus,
  IntegrationSettingsStatus,
} from '@renderer/services/loomwell/integrations/integrationRecords'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import {
  formatLoomwellError,
  isDesktopRuntime,
  isNotFound,
  isRefusal,
  isUnreachable,
  LoomwellHttpError,
} from '@renderer/services/loomwell/transport'
import type { Notices } from '@renderer/services/saving/notices'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type Resource } from '@renderer/services/reading/useResource'

export type AccountProvider = IntegrationClaim['provider']

/**
 * Because the record is keyed by the provider type, a new provider fails type checking until it
 * has a name here.
 */
export const ACCOUNT_NAMES: Record<AccountProvider, string> = {
  google: 'Google',
  microsoft: 'Outlook',
}

/** The person's own accounts at Google, Microsoft and Telegram. */
export interface Accounts {
  readonly statuses: Resource<IntegrationSettingsStatus>
  /** Sends the person to their browser, and says what came of it. */
  connect(provider: AccountProvider): Promise<void>
  /** Ends a connect that a link has brought back from the browser. */
  finish(claim: Pick<ReturningClaim, 'provider' | 'claimId' | 'userId'>): Promise<void>
  /** Shows what is known of one of them, and reads all of them again: older answers count no more. */
  show(part: Partial<IntegrationSettingsStatus>): void
}

interface AccountsContext {
  connection: Connection
  client: IntegrationClient
  notices: Notices
  visits: BrowserVisits
}

export function createAccounts({ connection, client, notices, visits }: AccountsContext): Accounts {
  const statuses = createResource<IntegrationSettingsStatus>(connection, {
    load: () => client.getIntegrationSettingsStatus(),
  })
  /** Links that came while the connect itself was still waiting for the same outcome. */
  const returned = new Map<AccountProvider, string>()
  // Reads the store at the moment of the call, so it gives the old account before a connect and
  // the new one after a refresh. It is undefined while no statuses have loaded.
  const accountOf = (provider: AccountProvider) => statuses.store.getState().data?.[provider]

  function show(part: Partial<IntegrationSettingsStatus>) {
    const { data } = statuses.store.getState()
    // The merge is by provider key: showing google leaves the other entries alone but replaces the
    // whole google entry. Before the first load there is nothing to merge into, and the refresh
    // alone brings the state.
    if (data) statuses.replace({ ...data, ...part })
    void statuses.refresh()
  }

  // The account is left out when success was read from the statuses, since the store then holds it
  // already.
  function succeed(provider: AccountProvider, account?: IntegrationConnectionStatus) {
    returned.delete(provider)
    if (account) show({ [provider]: account })
    const message = `${ACCOUNT_NAMES[provider]} connected successfully.`
    notices.tell({ kind: 'success', message })
  }

  const fail = (provider: AccountProvider, message: string) =>
    notices.tell({ kind: 'error', message }, ACCOUNT_NAMES[provider])

  /** Whoever asked first has got the answer, or it was lost: the account may be connected all the same. */
  async function isConnected(provider: AccountProvider, before?: IntegrationConnectionStatus) {
    await statuses.refresh()
    if (statuses.store.getState().error) return false
    const now = accountOf(provider)
    // An account that was connected beforehand proves nothing by still being connected; its
    // updated_at must have changed. The same updated_at before and after gives false, a different
    // one true. Without an earlier status, as when claim asks, a connected account counts as new.
    const isNew = !before?.connected || before.updated_at !== now?.updated_at
    return now?.connected === true && !now.needs_reauth && isNew
  }

  /** The browser brings a claim back once, so it waits for a network that is away. */
  async function askForAccount(provider: AccountProvider, claimId: string) {
    // The methods are taken off the client and run without it as their this, so they must not
    // depend on it.
    const ask = {
      google: client.claimGoogleIntegration,
      microsoft: client.claimMicrosoftIntegration,
    }
    const outcome = await readUntilAnswered(
      () =>
        ask[provider](claimId).then(
          (account) => ({ account }),
          (failure: unknown) => {
            // Just the unreachable case is thrown on to the waiting loop. Other failures are
            // returned as values, so they end the wait as an answer and are thrown again below for
            // claim to catch.
            if (isUnreachable(failure)) throw failure
            return { failure }
          },
        ),
      connection.session.signal,
      connection.clock,
    )
    if ('failure' in outcome) throw outcome.failure
    return outcome.account
  }

  async function claim(provider: AccountProvider, claimId: string) {
    const name = ACCOUNT_NAMES[provider]
    try {
      succeed(provider, await askForAccount(provider, claimId))
    } catch (failure) {
      // A refusal other than not-found is a definite no and is told at once. Not-found, or a
      // failure that is no refusal, leaves the outcome open, so the statuses are asked first.
      const isAnswered = isRefusal(failure) && !isNotFound(failure)
      if (!isAnswered && (await isConnected(provider))) succeed(provider)
      else fail(provider, describeIntegrationClaimError(name, failure))
    }
  }

  return {
    statuses,
    show,

    async connect(provider) {
      const name = ACCOUNT_NAMES[provider]
      // Must be taken before the visit, because the check after a failure compares against it.
      const before = accountOf(provider)
      // An id left from an earlier visit would otherwise be claimed when this one fails.
      returned.delete(provider)
      const message = isDesktopRuntime()
        ? `Finish ${name} connection in your browser, then return here.`
        : `Opening ${name} sign-in…`
      notices.tell({ kind: 'progress', message })
      try {
        const account = await visits.run(provider, (replaced) =>
          provider === 'google'
            ? startGoogleIntegrationConnect(connection, replaced)
            : startMicrosoftIntegrationConnect(connection),
        )
        if (account) succeed(provider, account)
      } catch (failure) {
        // A claim that came back during the visit is a second way to the same outcome, so it is
        // tried before the visit's failure is told. The claim words its own failures.
        const claimId = returned.get(provider)
        if (claimId) return claim(provider, claimId)
        if (!isRefusal(failure) && (await isConnected(provider, before))) succeed(provider)
        else fail(provider, wordVisitFailure(failure))
      }
    },

    async finish({ provider, claimId, userId }) {
      const name = ACCOUNT_NAMES[provider]
      // Comes before the id is stored or sent, so a claim begun by another user goes no further.
      if (userId !== connection.session.userId) return fail(provider, wordOtherPerson(name))
      const message = `Finishing ${name} connection…`
      notices.tell({ kind: 'progress', message })
      // The program asks for the outcome already, and a claim is handed out once.
      if (visits.isUnderWay(provider)) returned.set(provider, claimId)
      else await claim(provider, claimId)
    },
  }
}

const startOfError = (name: string) => `Couldn't finish connecting ${name}: `

const wordOtherPerson = (name: string) =>
  `${startOfError(name)}this sign-in doesn't match the account that started the connection. Try connecting again while signed in as the same user.`

function describeIntegrationClaimError(name: string, failure: unknown): string {
  // Failures without an HTTP status count as 0 and fall through to the general wording.
  const status = failure instanceof LoomwellHttpError ? failure.httpStatus : 0
  const start = startOfError(name)
  if (status === 401 || status === 403) return wordOtherPerson(name)
  if (status === 404) return `${start}the connection request has expired. Try connecting again.`
  return start + formatLoomwellError(failure)
}
