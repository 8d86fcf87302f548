import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { html } from 'hono/html'
import { join } from 'node:path'
import { page } from './layout.ts'
import type { Env } from './routes.ts'

/** The built user interface as a web page at the root; addresses that are no files belong to its router. */
export function servePages(app: Hono<Env>, directory: string | null) {
  if (!directory) {
    app.get('/', (context) =>
      context.html(
        page(
          'Loomwell sample deployment',
          html`<p>
            The API is at <code>/v1</code>, e-mails wait in the <a href="/_test/outbox">outbox</a>.
          </p>`,
        ),
      ),
    )
    return
  }
  const startPage = serveStatic({ path: join(directory, 'index.html') })
  app.get('*', serveStatic({ root: directory, onFound: keepAssets }))
  app.get('*', (context, next) =>
    context.req.header('accept')?.includes('text/html') ? startPage(context, next) : next(),
  )
}

/** Their names change with their content. */
function keepAssets(file: string, context: Context) {
  if (file.includes('/assets/'))
    context.header('cache-control', 'public, max-age=31536000, immutable')
}
