/*
 * Opens routes that read and change a running deployment from outside: its settings, its traffic,
 * and what colleagues, jobs and agents do in it. Bodies are checked by a schema first, and some
 * schemas already turn their input into what the handler needs, such as an address into a person.
 * The handlers then change the deployment's shared objects in place or call its stores, so the
 * effect is there for whoever reads them next.
 */
import { html } from 'hono/html'
import { z } from 'zod'
import { findAgent } from './api/agents/lookup.ts'
import { isoTime } from './clock.ts'
import { reviseDraft } from './data/agents.ts'
import { parentOf } from './data/knowledge/nodes.ts'
import { actorOf } from './data/knowledge/store.ts'
import { fireSchedule } from './fireSchedule.ts'
import { notFound } from './http/errors.ts'
import { page } from './http/layout.ts'
import type { Routes } from './http/routes.ts'
import { openArchive } from './seed/archive.ts'
import { inviteCrowd } from './seed/crowd.ts'
import { fillCalendar } from './seed/fullWeek.ts'
import { fillMailbox } from './seed/mailbox.ts'
import { askForReview } from './seed/workflows.ts'
import { settingsSchema } from './settings.ts'
import type { SampleDeployment } from './world.ts'

/**
 * A pattern takes the place of the path: with both given, the path is dropped. An expression that
 * cannot be parsed throws while the body is still being read, so no fault is added.
 */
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
        status: z.int().min(200).max(599),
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

/** What can happen to a run of a workflow. The first three end its current step. */
const RUN_EVENTS = ['well', 'badly', 'unfinished', 'hold', 'gap', 'expire'] as const

/**
 * Spread into the bodies of the socket switches, which hand their whole body on to say which
 * connections are meant.
 */
const which = { path: z.string().optional(), owner: z.string().optional() }

const HTML = { 'content-type': 'text/html; charset=utf-8' }

/** The switches of the returned object once more over HTTP, for people with a terminal. */
export function switchRoutes(routes: Routes, deployment: SampleDeployment) {
  trafficSwitches(routes, deployment)
  colleagueSwitches(routes, deployment)
  const { open } = routes
  const { events, mail, providers, settings, telegramBot } = deployment

  open.get('/settings', {}, () => settings)
  open.patch('/settings', { body: settingsSchema.partial() }, ({ body }) => {
    // Changes the existing object instead of replacing it, since others hold the same one, and
    // publishes afterwards so that listeners read the new values.
    Object.assign(settings, body)
    events.publish('deployment', 'deployment.branding_changed', {})
    return settings
  })

  const chosen = z.strictObject({ url: z.string(), email: z.string().nullable() })
  // A null address stands for somebody who declines at the provider; a string signs in as that
  // address.
  open.post('/sign-ins', { body: chosen }, ({ body }) =>
    providers.decide(body.url, body.email === null ? 'denied' : { email: body.email }),
  )

  open.get('/telegram', {}, () => {
    // Runs on every load of the page, so reloading greets the bot again.
    const { telegram_user_id, verification_code } = telegramBot.greet()
    const answer = html`<p>Your Telegram user ID is <b>${telegram_user_id}</b>.</p>
      <p>Your verification code is <b>${verification_code}</b>. It works once.</p>`
    return new Response(String(page(`@${settings.telegramBot}`, answer)), { headers: HTML })
  })

  open.get('/mails', {}, () => mail.mails)
  open.get('/outbox', {}, () => {
    // Reverses a copy, so the newest mail comes first here while the list behind /mails keeps its
    // order.
    const mails = mail.mails.toReversed().map(
      ({ to, subject, text, html: letter, sent_at }) =>
        html`<article>
          <b>${subject}</b><br /><small>${to}, ${sent_at}</small>
          ${letter ? html`<iframe sandbox srcdoc="${letter}"></iframe>` : html`<p>${text}</p>`}
        </article>`,
    )
    const outbox = page('Outbox', mails.length > 0 ? mails : 'No e-mail has been sent yet.')
    // Has the browser load the page again every 3 seconds, so new mail appears without a click.
    return new Response(String(outbox), { headers: { ...HTML, refresh: '3' } })
  })
}

/** What was said on the wire, and what goes wrong there. */
function trafficSwitches({ open }: Routes, deployment: SampleDeployment) {
  const { clock, faults, sockets, traffic } = deployment

  open.get('/requests', {}, () => traffic.requests)
  open.get('/frames', {}, () => traffic.frames)
  open.delete('/traffic', {}, () => traffic.clear())

  open.post('/faults', { body: faultBody }, ({ body }) => void faults.add(body))
  open.delete('/faults', {}, () => faults.clear())
  open.post('/outage', { body: z.strictObject({ seconds: z.number() }) }, ({ body }) => {
    // The answer has to leave before the connection closes.
    clock.after(50, async () => {
      // The time counts from when the deployment is down, not from the request: with 2 seconds,
      // the return is set for 2000 ms after goDown has finished.
      await deployment.goDown()
      clock.after(body.seconds * 1000, () => void deployment.comeBack())
    })
  })

  const drop = z.strictObject({ code: z.number(), ...which })
  open.post('/sockets/drop', { body: drop }, ({ body }) => sockets.drop(body.code, body))
  const refuse = z.strictObject({ times: z.number() })
  open.post('/sockets/refuse', { body: refuse }, ({ body }) => sockets.refuse(body.times))
  const emit = z.strictObject({ frame: z.unknown(), ...which })
  open.post('/sockets/emit', { body: emit }, ({ body }) => sockets.emit(body.frame, body))
}

/** What other people do meanwhile, and what happens to somebody's sign-in. */
function colleagueSwitches({ open }: Routes, deployment: SampleDeployment) {
  const { clock, data, sessions } = deployment
  // Looks the person up while the body is parsed, so handlers get a person and an unknown address
  // ends the request before they run. Fields such as email or as therefore hold a person, not a
  // string.
  const person = z.string().transform((email) => {
    const found = data.personWithEmail(email)
    if (!found) throw notFound(`Nobody has the address ${email}`)
    return found
  })

  const signedIn = z.strictObject({ email: person })
  open.post('/tokens/expire', { body: signedIn }, ({ body }) =>
    sessions.expireAccessTokens(body.email.id),
  )
  open.post('/tokens/revoke', { body: signedIn }, ({ body }) => sessions.revokeUser(body.email.id))

  // Wants at least two parts that are not empty: engineering/Notes/Plug.md passes, while Plug.md,
  // /Plug.md and engineering/ do not.
  const path = z.string().regex(/^[^/]+(\/[^/]+)+$/, 'Expected a space and a name in it')
  const by = z.enum(['user', 'agent']).optional()
  const document = z.strictObject({ as: person, by, path, content: z.string() })
  open.put('/documents', { body: document }, ({ body: { as, by: source, content, path } }) => {
    const known = data.knowledge.find(path, as)
    // A known document gets a new commit and the handler ends here, so the lines below deal with
    // new ones. There the folder comes first, so that the document has a place to go.
    if (known) return data.knowledge.commit(known, content, actorOf(as), { source })
    data.knowledge.ensureFolder(parentOf(path), as)
    data.knowledge.create({ kind: 'document', path, content }, as, { source })
  })
  const role = z.enum(['reader', 'writer', 'admin']).nullable()
  const membership = z.strictObject({ of: person, space: z.string(), role })
  open.put('/access', { body: membership }, ({ body }) => {
    const space = data.knowledge.spaces.find(({ code }) => code === body.space)
    if (!space) throw notFound(`There is no Space ${body.space}`)
    const user_id = body.of.id
    // The person is taken out first and then added with the new role, so nobody is listed twice. A
    // role of null leaves them out.
    const others = space.members.filter((member) => member.user_id !== user_id)
    space.members = body.role ? [...others, { user_id, role: body.role }] : others
    // Announced after the list has changed, so that those who look again find the new members.
    data.knowledge.announceSpace(space, 'changed', user_id)
    data.access.changed(body.of, 'space.member_changed', space.id)
  })
  const held = z.strictObject({ of: person, name: z.string(), present: z.boolean() })
  open.put('/roles', { body: held }, ({ body: { name, of, present } }) => {
    const known = data.access.roles.find((each) => each.name === name)
    if (!known) throw notFound(`There is no Role ${name}`)
    // Works like the membership above: giving a role twice still lists the person once, and taking
    // away one they do not hold leaves the list as it was.
    const others = known.members.filter((id) => id !== of.id)
    known.members = present ? [...others, of.id] : others
    data.access.changed(of, 'access.role_membership_set', known.id)
  })
  open.post('/runs/:runId/resync', {}, ({ param }) => {
    const run = data.runs.runs.find(({ id }) => id === param('runId'))
    if (!run) throw notFound('No such run')
    data.runs.resync(run)
  })
  open.post('/archive', {}, () => openArchive({ clock, data }))
  open.post('/crowd', {}, () => inviteCrowd({ clock, data }))
  open.post('/calendar', {}, () => fillCalendar({ clock, data }))
  const note = z.strictObject({ from: person, to: person, body: z.string() })
  open.post('/notifications', { body: note }, ({ body: { body, from, to } }) =>
    data.inbox.send(to, from, { body }),
  )
  const revised = z.strictObject({
    of: person,
    body: z.string().optional(),
    signature: z.enum(['ready', 'unavailable']).optional(),
  })
  open.patch('/email-drafts', { body: revised }, ({ body: { body, signature, of } }) => {
    // Takes the last staged draft of this person; drafts in another status are passed over.
    const draft = data.emailDrafts.findLast(
      ({ status, user_id }) => user_id === of.id && status === 'staged',
    )
    if (!draft) throw notFound(`${of.email} has no e-mail to review`)
    // Counts up on every call, even when the body changes neither text nor signature.
    draft.revision += 1
    // A field left out keeps its value, but an empty string counts as a new text.
    draft.bodyMarkdown = body ?? draft.bodyMarkdown
    draft.signatureState = signature ?? draft.signatureState
    // The rendered preview goes too, so that no signature is shown beside a state that says there
    // is none.
    if (signature === 'unavailable') delete draft.signaturePreviewHtml
  })
  const draft = z.strictObject({
    draft_yaml: z.string().optional(),
    draft_writer: z.enum(['builder', 'user']).optional(),
  })
  open.patch('/workflows/:id', { body: draft }, ({ body: { draft_writer, draft_yaml }, param }) => {
    const workflow = data.workflows.of().find(({ id }) => id === param('id'))
    if (!workflow) throw notFound('No such workflow')
    // Compared with undefined, so that an empty draft can be written as well.
    if (draft_yaml !== undefined) data.workflows.write(workflow, draft_yaml)
    workflow.draft_writer = draft_writer ?? workflow.draft_writer
  })
  const written = z.strictObject({
    name: z.string().optional(),
    description: z.string().optional(),
    instructions: z.string().optional(),
  })
  open.patch('/agents/:selector', { body: written }, ({ body, param }) => {
    const agent = findAgent(data.agents, param('selector'))
    reviseDraft(agent, body)
    return agent
  })
  const edition = z.strictObject({ damages: z.string().optional() })
  open.post('/blueprints/:slug', { body: edition }, ({ body: { damages }, param }) => {
    const { blueprints } = data
    const blueprint = blueprints.find(param('slug'))
    // The two uses exclude each other: without damages the blueprint is published, with them just
    // the damage is set and nothing is published.
    if (damages === undefined) blueprints.publish(blueprint)
    else blueprints.damaged = damages
  })
  const untold = z.strictObject({ count: z.int().nonnegative() })
  open.post('/builder/untold', { body: untold }, ({ body }) => {
    // Sets the count rather than adding to it, so 0 switches it off.
    data.builder.untold = body.count
  })
  const mistold = z.strictObject({ untold: z.int(), repeated: z.int() }).partial()
  open.post('/workflow-builder', { body: mistold }, ({ body }) => {
    // A count left out stays as it is. With one socket open, untold 1 and repeated 1 swallow the
    // next event and send the one after it twice. A negative repeated moves away from zero, so the
    // doubling goes on until it is set anew.
    Object.assign(data.workflowBuilder, body)
  })
  const firing = z.strictObject({ fails: z.boolean().optional() })
  open.post('/schedules/:id/fire', { body: firing }, ({ body, param }) => {
    const schedule = data.schedules.find(({ id }) => id === param('id'))
    if (!schedule) throw notFound('No such schedule')
    // Not awaited, so the request is answered while the schedule may still be running.
    void fireSchedule(deployment, schedule, body)
  })
  const owner = z.strictObject({ of: person })
  open.post('/workflow-runs', { body: owner }, ({ body: { of } }) =>
    fillMailbox({ clock, data }, of),
  )
  const happening = z.strictObject({ event: z.enum(RUN_EVENTS) })
  open.post('/workflow-runs/:id', { body: happening }, ({ body: { event }, param }) => {
    const run = data.workflowRuns.runs.find(({ id }) => id === param('id'))
    if (!run) throw notFound('No such run')
    // With 4 events so far, a gap marks number 5, the next one, as missing. Expiring sets the
    // deadline of the input to the present moment, and without an input it changes nothing. The
    // three events left over end the current step.
    if (event === 'hold') run.stepMs = null
    else if (event === 'gap') run.missingEvent = run.events.length + 1
    else if (event === 'expire')
      Object.assign(run.input ?? {}, { expires_at: isoTime(clock.now()) })
    else data.workflowRuns.step(run, event)
  })
  const review = z.strictObject({ of: person, title: z.string() })
  // The result is dropped, so the caller gets no review back.
  open.post(
    '/reviews',
    { body: review },
    ({ body: { of, title } }) => void askForReview({ data }, of, title),
  )
}
