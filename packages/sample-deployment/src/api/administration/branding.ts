/*
 * Reads and changes the deployment's name and logo. An uploaded logo goes through drawingOf and is
 * kept as SVG text in the shared settings; a change then announces itself as an event and returns
 * the same record that the reading route gives.
 */
import { z } from 'zod'
import { invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { LOGO_PATH } from '../deployment.ts'

/** Every logo is served as a drawing; a photograph becomes the only thing in one. */
async function drawingOf(logo: File): Promise<string> {
  if (logo.type === 'image/svg+xml') return logo.text()
  if (!['image/png', 'image/jpeg'].includes(logo.type)) {
    throw invalid('logo', 'Choose a PNG, JPEG or SVG file')
  }
  // The picture is embedded in the drawing as a data URL, so the logo remains one text without a
  // second file to serve.
  const bytes = Buffer.from(await logo.arrayBuffer()).toString('base64')
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><image width="64" height="64" href="data:${logo.type};base64,${bytes}"/></svg>`
}

/** The name and the logo by which people know the deployment. */
export function brandingRoutes({ holding }: Routes, { events, settings }: World) {
  const managers = holding('manage_branding')
  const record = () => ({
    display_name: settings.name,
    logo_url: settings.logo ? LOGO_PATH : null,
    has_custom_logo: settings.logo !== null,
  })
  managers.get('/admin/deployment', {}, record)
  const change = z.strictObject({
    display_name: z.string().optional(),
    logo: z.instanceof(File).optional(),
    clear_logo: z.literal('true').optional(),
  })
  managers.put('/admin/deployment', { form: true, body: change }, async ({ body }) => {
    // Comes first because drawingOf can refuse the file, and then neither the name nor the logo
    // has changed.
    if (body.logo) settings.logo = await drawingOf(body.logo)
    // Runs after the upload, so clearing wins when a request asks for both.
    if (body.clear_logo) settings.logo = null
    // A name of nothing but spaces brings back the default name; leaving the field out keeps the
    // present one.
    if (body.display_name !== undefined) settings.name = body.display_name.trim() || 'Loomwell'
    events.publish('deployment', 'deployment.branding_changed', {})
    return record()
  })
}
