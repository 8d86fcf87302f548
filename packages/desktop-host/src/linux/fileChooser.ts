import { fileURLToPath } from 'node:url'
import type { FileFilter } from '../host'
import type { FileQuestion } from '../platform'
import type { Bus, BusName } from './bus'
import { askPortal, portal, type PortalOptions } from './portal'

const CHOSEN = 0
const GLOB = 0

/** Asks with the desktop's own file dialog. Rejects where the desktop offers none. */
export async function askDesktopForFile(
  connect: (name: BusName) => Promise<Bus>,
  question: FileQuestion,
): Promise<string | null> {
  const bus = await connect('session')
  const { Variant } = await import('dbus-native')
  const options: PortalOptions = { modal: new Variant('b', true) }
  if (question.button) options.accept_label = new Variant('s', question.button)
  if (question.proposedName) options.current_name = new Variant('s', question.proposedName)
  if (question.folder) options.directory = new Variant('b', true)
  if (question.filters.length > 0) {
    options.filters = new Variant('a(sa(us))', question.filters.map(portalFilter))
  }

  const { parent, title, method } = question
  const { response, results } = await askPortal(
    bus,
    portal('FileChooser'),
    method,
    'ssa{sv}',
    [parent, title],
    options,
  )
  return response === CHOSEN ? firstPath(results) : null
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

function firstPath({ uris }: Record<string, unknown>): string | null {
  const first: unknown = Array.isArray(uris) ? uris[0] : undefined
  return typeof first === 'string' ? fileURLToPath(first) : null
}
