import { type JsonRecord, recordOf, textOf } from '@shared/json/records'
import type { CommandName } from '@shared/loomwellProtocol/commands'
import { isWebAddress } from '@shared/text/webAddress'
import type { AuthResponse } from '../../session/authRecords'
import { InvalidAnswerError } from '../invalidAnswer'
import { requestCommand } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import { parseAuthResponse } from './answers'

/** A sign-in that goes on at the provider's own page. */
interface ProviderSignIn {
  url: string
  /** Fails with HTTP status 404 until the person has finished there. */
  poll(): Promise<AuthResponse>
}

/** Somebody whose accounts people can sign in with. */
export interface SignInProvider {
  readonly label: string
  /** In the program: the main process opens the person's browser and waits for them. */
  startDesktop(transport: LoomwellTransport, inviteKey?: string): Promise<AuthResponse>
  /** On a web page: where to send the person, and how to ask whether they are back. */
  createUrl(transport: LoomwellTransport, inviteKey?: string): Promise<ProviderSignIn>
}

interface ProviderCalls {
  label: string
  desktopCommand: CommandName
  /** The member of the answer that names the begun sign-in. */
  idName: string
  begin(transport: LoomwellTransport, inviteKey?: string): Promise<unknown>
  poll(transport: LoomwellTransport, id: unknown, pollSecret: unknown): Promise<unknown>
}

function createProvider({
  label,
  desktopCommand,
  idName,
  ...calls
}: ProviderCalls): SignInProvider {
  const refusal = `${label} sign-in returned an unexpected response. Please try again.`
  const unavailable = `${label} desktop sign-in is unavailable in the browser runtime.`
  return {
    label,
    async startDesktop(transport, inviteKey) {
      const refuse = () => Promise.reject(new Error(unavailable))
      return parseAuthResponse(
        await transport.runCommandOr(desktopCommand, { inviteKey }, refuse),
        refusal,
      )
    },
    async createUrl(transport, inviteKey) {
      const begun: JsonRecord = recordOf(await calls.begin(transport, inviteKey))
      const url = textOf(begun.url) ?? ''
      if (!isWebAddress(url)) throw new InvalidAnswerError(refusal)
      return {
        url,
        poll: async () =>
          parseAuthResponse(await calls.poll(transport, begun[idName], begun.poll_secret), refusal),
      }
    },
  }
}

export const googleSignIn = createProvider({
  label: 'Google',
  desktopCommand: 'loomwell_auth_google_desktop_login',
  idName: 'claim_id',
  begin: (transport, inviteKey) =>
    requestCommand(transport, 'loomwell_auth_google_url', { inviteKey }),
  poll: (transport, claimId, pollSecret) =>
    requestCommand(transport, 'loomwell_auth_google_poll', { claimId, pollSecret }),
})

const postMicrosoft = (transport: LoomwellTransport, action: string, jsonBody: JsonRecord) =>
  transport.fetchLoomwellJson(`/auth/microsoft/${action}`, { method: 'POST', jsonBody })

export const microsoftSignIn = createProvider({
  label: 'Microsoft',
  desktopCommand: 'loomwell_auth_microsoft_desktop_login',
  idName: 'transaction_id',
  begin: (transport, inviteKey) =>
    postMicrosoft(transport, 'url', { invite_key: inviteKey || undefined }),
  poll: (transport, transaction_id, poll_secret) =>
    postMicrosoft(transport, 'poll', { transaction_id, poll_secret }),
})
