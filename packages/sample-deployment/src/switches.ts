import { html } from 'hono/html'
import { z } from 'zod'
import type { SampleDeployment } from './deployment.ts'
import { notFound } from './http/errors.ts'
import type { Routes } from './http/routes.ts'

const faultBody = z
  .strictObject({
    method: z.string().optional(),
    path: z.string().optional(),
    /** A regular expression in place of one path. */
    pattern: z.string().optional(),
    times: z.number().optional(),
    delayMs: z.number().optional(),
    answer: z
      .strictObject({
        status: z.number(),
        body: z.unknown().optional(),
        headers: z.record(z.string(), z.string()).optional(),
      })
      .optional(),
    cut: z.enum(['request', 'answer']).optional(),
    afterBytes: z.number().optional(),
  })
  .transform(({ pattern, path, ...fault }) => ({
    ...fault,
    path: pattern ? new RegExp(pattern) : path,
  }))

const which = { path: z.string().optional(), owner: z.string().optional() }

/** The switches of the returned object once more over HTTP, for people with a terminal. */
export function switchRoutes({ open }: Routes, deployment: SampleDeployment) {
  const { data, faults, mail, sessions, settings, sockets, traffic } = deployment
  const person = z.strictObject({ email: z.string() }).transform(({ email }) => {
    const found = data.people.find((each) => each.email === email)
    if (!found) throw notFound(`Nobody has the address ${email}`)
    return found
  })

  open.get('/requests', {}, () => traffic.requests)
  open.get('/frames', {}, () => traffic.frames)
  open.delete('/traffic', {}, () => traffic.clear())

  open.post('/faults', { body: faultBody }, ({ body }) => void faults.add(body))
  open.delete('/faults', {}, () => faults.clear())
  open.post('/outage', { body: z.strictObject({ seconds: z.number() }) }, ({ body }) => {
    // The answer has to leave before the connection closes.
    deployment.clock.after(50, async () => {
      await deployment.goDown()
      deployment.clock.after(body.seconds * 1000, () => void deployment.comeBack())
    })
  })

  open.post('/sockets/drop', { body: z.strictObject({ code: z.number(), ...which }) }, ({ body }) =>
    sockets.drop(body.code, body),
  )
  open.post('/sockets/refuse', { body: z.strictObject({ times: z.number() }) }, ({ body }) =>
    sockets.refuse(body.times),
  )
  open.post(
    '/sockets/emit',
    { body: z.strictObject({ frame: z.unknown(), ...which }) },
    ({ body }) => sockets.emit(body.frame, body),
  )

  open.post('/tokens/expire', { body: person }, ({ body }) => sessions.expireAccessTokens(body.id))
  open.post('/tokens/revoke', { body: person }, ({ body }) => sessions.revokeUser(body.id))

  open.get('/settings', {}, () => settings)
  open.patch('/settings', { body: z.record(z.string(), z.unknown()) }, ({ body }) =>
    Object.assign(settings, body),
  )

  open.get('/mails', {}, () => mail.mails)
  open.get(
    '/outbox',
    {},
    () =>
      new Response(
        String(
          html`<!doctype html>
            <meta charset="utf-8" />
            <meta http-equiv="refresh" content="3" />
            <title>Outbox of ${settings.name}</title>
            <style>
              body {
                font: 15px/1.6 system-ui;
                max-width: 40rem;
                margin: 3rem auto;
                color: #1f1e1b;
              }
              article {
                border-top: 1px solid #e6e3dc;
                padding: 1rem 0;
              }
              small {
                color: #736f66;
              }
            </style>
            <h1>Outbox</h1>
            ${mail.mails.length === 0 ? html`<p>No e-mail has been sent yet.</p>` : ''}
            ${mail.mails.toReversed().map(
              ({ to, subject, text, sent_at }) =>
                html`<article>
                  <b>${subject}</b><br /><small>${to}, ${sent_at}</small>
                  <p>${text}</p>
                </article>`,
            )}`,
        ),
        { headers: { 'content-type': 'text/html; charset=utf-8' } },
      ),
  )
}
