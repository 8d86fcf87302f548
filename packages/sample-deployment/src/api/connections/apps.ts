/*
 * Shows the shared applications with each person's own switch, and keeps a Slack label per person.
 * An application stores the ids of those who switched it off, so somebody who never touched the
 * switch sees it as enabled.
 */
import { z } from 'zod'
import type { WorkspaceApp } from '../../data/connections.ts'
import type { Person } from '../../data/people.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const appFor =
  (user: Person) =>
  ({ id, app_key, kind, label, switched_off_by }: WorkspaceApp) => ({
    blueprint_id: id,
    app_key,
    label,
    kind,
    enabled: !switched_off_by.includes(user.id),
  })

/** Each person's switch for the applications that everybody shares, and Slack. */
export function appRoutes({ signedIn }: Routes, { data }: World) {
  signedIn.get('/integrations/apps', {}, ({ user }) =>
    data.workspaceApps.filter(({ configured, enabled }) => configured && enabled).map(appFor(user)),
  )
  signedIn.post(
    '/integrations/apps/:blueprintId/toggle',
    { body: z.strictObject({ enabled: z.boolean() }) },
    ({ body, param, user }) => {
      const app = data.workspaceApps.find(({ id }) => id === param('blueprintId'))
      if (!app) throw notFound('No such application')
      // Taking the id out first keeps it in the list at most once. With ['a', 'b'], a second
      // switch-off by b gives ['a', 'b'] again, and a switch-on gives ['a'].
      const others = app.switched_off_by.filter((id) => id !== user.id)
      app.switched_off_by = body.enabled ? others : [...others, user.id]
      return appFor(user)(app)
    },
  )

  signedIn.get('/integrations/slack/status', {}, ({ user }) => {
    // The entry in the map is what counts as connected; comparing with null lets even an empty
    // label count.
    const label = data.slack.get(user.id) ?? null
    return { connected: label !== null, label }
  })
  const botToken = z.strictObject({ label: z.string().optional(), bot_token: z.string().min(1) })
  signedIn.post('/integrations/slack/bot-token', { body: botToken }, ({ body, user }) => {
    const { label = 'Slack' } = body
    data.slack.set(user.id, label)
    return { connected: true, label }
  })
}
