import { randomBytes } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import type { FileFilter } from '../host'
import type { FileQuestion } from '../platform'
import type { Bus, BusName } from './bus'

const PORTAL = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.FileChooser',
}
const CHOSEN = 0
const GLOB = 0

/** Asks with the desktop's own file dialog. Rejects where the desktop offers none. */
export async function askDesktopForFile(
  connect: (name: BusName) => Promise<Bus>,
  question: FileQuestion,
): Promise<string | null> {
  const bus = await connect('session')
  const { Variant } = await import('dbus-native')
  const token = `file_${randomBytes(8).toString('hex')}`
  const caller = (bus.raw.name ?? '').slice(1).replaceAll('.', '_')
  const request = `${PORTAL.path}/request/${caller}/${token}`

  const options: Record<string, InstanceType<typeof Variant>> = {
    handle_token: new Variant('s', token),
    modal: new Variant('b', true),
  }
  if (question.button) options.accept_label = new Variant('s', question.button)
  if (question.proposedName) options.current_name = new Variant('s', question.proposedName)
  if (question.folder) options.directory = new Variant('b', true)
  if (question.filters.length > 0) {
    options.filters = new Variant('a(sa(us))', question.filters.map(portalFilter))
  }

  let stopListening = () => {}
  try {
    const answered = new Promise<string | null>((resolve, reject) => {
      bus
        .onSignal(
          { path: request, interface: 'org.freedesktop.portal.Request' },
          'Response',
          (response, results) => resolve(response === CHOSEN ? firstPath(results) : null),
        )
        .then((stop) => {
          stopListening = stop
          return bus.call(
            PORTAL,
            question.method,
            'ssa{sv}',
            question.parent,
            question.title,
            options,
          )
        })
        .catch(reject)
    })
    return await answered
  } finally {
    stopListening()
  }
}

const portalFilter = ({ name, extensions }: FileFilter) => [
  name,
  extensions.flatMap((extension) =>
    extension === '*'
      ? [[GLOB, '*']]
      : [
          [GLOB, `*.${extension}`],
          [GLOB, `*.${extension.toUpperCase()}`],
        ],
  ),
]

function firstPath(results: unknown): string | null {
  const uris = (results as { uris?: unknown }).uris
  const first: unknown = Array.isArray(uris) ? uris[0] : undefined
  return typeof first === 'string' ? fileURLToPath(first) : null
}
