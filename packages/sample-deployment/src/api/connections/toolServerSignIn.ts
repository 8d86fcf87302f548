/*
 * Signs a person in to a tool server in two steps tied together by a PKCE challenge. The auth-url
 * route begins a visit and remembers its code with the server, redirect address and challenge; the
 * exchange route accepts the code only if all three agree, then clears auth_required on the
 * server.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import { toolServerRecord } from '../../data/connections.ts'
import { ApiError } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const start = z.strictObject({
  runtime: z.literal('desktop'),
  redirect_uri: z.url(),
  code_challenge: z.string().min(1),
  code_challenge_method: z.literal('S256'),
})
const exchange = z.strictObject({
  runtime: z.literal('desktop'),
  code: z.string(),
  state: z.string(),
  redirect_uri: z.string(),
  code_verifier: z.string(),
})

/** Tool servers that want to know who asks: a sign-in in the browser whose code only its beginner can use. */
export function toolServerSignInRoutes({ signedIn }: Routes, { data, providers }: World) {
  const { toolServers } = data
  // Keyed by the code of the visit and held in memory only, so sign-ins that are under way do not
  // survive a restart.
  const begun = new Map<string, { serverId: string; challenge: string; redirectUri: string }>()

  signedIn.post(
    '/integrations/mcp/:connectionId/auth-url',
    { body: start },
    async ({ body, param, user }) => {
      const { id, name } = toolServers.find(param('connectionId'), user)
      const redirectUri = body.redirect_uri
      const { code, url } = await providers.begin(name, { redirectUri })
      begun.set(code, { serverId: id, challenge: body.code_challenge, redirectUri })
      return { url }
    },
  )
  signedIn.post(
    '/integrations/mcp/:connectionId/exchange',
    { body: exchange },
    ({ body, param, user }) => {
      const server = toolServers.find(param('connectionId'), user)
      const known = begun.get(body.code)
      // S256 means the base64url form of the SHA-256 hash of the verifier, so the stored challenge
      // can be compared as plain text.
      const challenge = createHash('sha256').update(body.code_verifier).digest('base64url')
      // The order matters: redeem runs last, so a request with the wrong server, address or
      // verifier never reaches it.
      const matches =
        known?.serverId === server.id &&
        known.redirectUri === body.redirect_uri &&
        known.challenge === challenge &&
        providers.redeem(body.code, body.state)
      if (!matches) throw new ApiError(400, 'This authorization does not match its request')
      begun.delete(body.code)
      server.auth_required = false
      return toolServerRecord(server)
    },
  )
}
