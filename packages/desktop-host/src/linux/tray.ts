import { defineInterface, Variant } from 'dbus-native'
import type { HostTray, TrayIcon, TrayMenuItem } from '../host'
import { createListeners } from '../listeners'
import type { Bus } from './bus'

const WATCHER = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'

let lastIcon = 0

type MenuEntry = TrayMenuItem | 'separator'
type Pixmap = [width: number, height: number, argb: Uint8Array]

/** The icon waits for a panel that shows such icons, which may start later or never. */
export async function showTrayIcon(
  bus: Bus,
  { name, productName }: { name: string; productName: string },
  icon: TrayIcon,
  tooltip: string,
): Promise<HostTray> {
  const busName = `org.kde.StatusNotifierItem-${process.pid}-${++lastIcon}`
  const clicked = createListeners<[]>()
  const state = { pixmaps: icon.images.map(pixmap), tooltip, isShown: false }
  const menu = createMenu()
  const onClick = () => clicked.emit()
  const item = defineInterface({
    name: 'org.kde.StatusNotifierItem',
    methods: {
      Activate: { in: { x: 'i', y: 'i' }, handler: onClick },
      SecondaryActivate: { in: { x: 'i', y: 'i' }, handler: onClick },
      ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => undefined },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => undefined },
    },
    properties: {
      Category: constant('s', 'ApplicationStatus'),
      Id: constant('s', name),
      Title: constant('s', productName),
      Status: constant('s', 'Active'),
      WindowId: constant('u', 0),
      IconName: constant('s', ''),
      IconPixmap: { type: 'a(iiay)', access: 'read', get: () => state.pixmaps },
      OverlayIconName: constant('s', ''),
      AttentionIconName: constant('s', ''),
      ToolTip: { type: '(sa(iiay)ss)', access: 'read', get: () => ['', [], state.tooltip, ''] },
      ItemIsMenu: constant('b', false),
      Menu: constant('o', MENU_PATH),
    },
    signals: { NewIcon: {}, NewToolTip: {} },
  })

  const exported = await bus.raw.export(ITEM_PATH, item)
  const exportedMenu = await bus.raw.export(MENU_PATH, menu.definition)
  const owned = await bus.raw.ownName(busName)
  /** Without a panel nobody answers. */
  const register = async () => {
    state.isShown = await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', busName).then(
      () => true,
      () => false,
    )
  }
  const stopFollowing = await bus.onSignal(
    { path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' },
    'NameOwnerChanged',
    (changed) => {
      if (changed === WATCHER.destination) void register()
    },
  )
  await register()

  const tray = {
    isDestroyed: false,
    get isShown() {
      return state.isShown && !tray.isDestroyed
    },
    setIcon(next: TrayIcon) {
      state.pixmaps = next.images.map(pixmap)
      item.emit.NewIcon?.()
    },
    setTooltip(text: string) {
      state.tooltip = text
      item.emit.NewToolTip?.()
    },
    setMenu: menu.set,
    onClick: clicked.add,
    destroy() {
      if (tray.isDestroyed) return
      tray.isDestroyed = true
      stopFollowing()
      Promise.all([owned.release(), exported.remove(), exportedMenu.remove()]).catch(() => {
        // The bus went first.
      })
    },
  }
  return tray
}

const constant = (type: string, value: unknown) => ({ type, access: 'read', value }) as const

/** The panel wants the transparency first. */
function pixmap({ size, pixels }: TrayIcon['images'][number]): Pixmap {
  const argb = new Uint8Array(pixels.length)
  for (let at = 0; at < pixels.length; at += 4) {
    argb.set([pixels[at + 3] ?? 0, pixels[at] ?? 0, pixels[at + 1] ?? 0, pixels[at + 2] ?? 0], at)
  }
  return [size, size, argb]
}

type Properties = Record<string, Variant>
type Layout = [id: number, properties: Properties, children: Variant[]]

/** The panel draws the menu; item 0 is the menu itself, the entries count from 1. */
function createMenu() {
  let entries: readonly MenuEntry[] = []
  let revision = 1

  const properties = (entry: MenuEntry | undefined): Properties => {
    if (!entry) return { 'children-display': new Variant('s', 'submenu') }
    if (entry === 'separator') return { type: new Variant('s', 'separator') }
    // An underscore would mark the next letter as a shortcut.
    const label = new Variant('s', entry.label.replaceAll('_', '__'))
    if (entry.checked === undefined) return { label }
    return {
      label,
      'toggle-type': new Variant('s', 'checkmark'),
      'toggle-state': new Variant('i', entry.checked ? 1 : 0),
    }
  }
  const layoutOf = (id: number): Layout => [
    id,
    properties(entries[id - 1]),
    id === 0 ? entries.map((_entry, at) => new Variant('(ia{sv}av)', layoutOf(at + 1))) : [],
  ]
  function click(id: number) {
    const entry = entries[id - 1]
    if (entry && entry !== 'separator') entry.onClick(!entry.checked)
  }

  const definition = defineInterface({
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: {
        in: { parentId: 'i', recursionDepth: 'i', propertyNames: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ parentId }: { parentId: number }) => ({ revision, layout: layoutOf(parentId) }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', propertyNames: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }: { ids: number[] }) =>
          (ids.length > 0 ? ids : entries.map((_entry, at) => at + 1)).map((id) => [
            id,
            properties(entries[id - 1]),
          ]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }: { id: number; name: string }) =>
          properties(entries[id - 1])[name] ?? new Variant('s', ''),
      },
      Event: {
        in: { id: 'i', eventId: 's', data: 'v', timestamp: 'u' },
        handler({ id, eventId }: { id: number; eventId: string }) {
          if (eventId === 'clicked') click(id)
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { needUpdate: 'b' }, handler: () => false },
    },
    properties: {
      // From 3 on, panels such as that of Xfce tell clicks in groups, by another method.
      Version: constant('u', 2),
      Status: constant('s', 'normal'),
      TextDirection: constant('s', 'ltr'),
      IconThemePath: constant('as', []),
    },
    signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
  })

  return {
    definition,
    set(next: readonly MenuEntry[]) {
      entries = next
      revision += 1
      definition.emit.LayoutUpdated?.(revision, 0)
    },
  }
}
