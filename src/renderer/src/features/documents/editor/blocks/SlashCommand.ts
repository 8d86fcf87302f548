import { Extension } from '@tiptap/core'
import { PluginKey } from '@tiptap/pm/state'
import { ReactRenderer } from '@tiptap/react'
import { Suggestion, type SuggestionOptions, type SuggestionProps } from '@tiptap/suggestion'
import { placeFloatingMenu } from '@renderer/kit/controls/floatingPlacement'
import { pageZoom } from '@renderer/kit/lib/pageZoom'
import { filterSlashMenuItems, type SlashMenuItem, SLASH_MENU_ITEMS } from './slashMenuItems'
import { type SlashMenuKeys, SlashMenuList } from './SlashMenuList'

type SlashMenuProps = SuggestionProps<SlashMenuItem, SlashMenuItem>

/** Typing "/" opens a menu of blocks at the caret. */
export const SlashCommand = Extension.create({
  name: 'slashCommand',
  addProseMirrorPlugins() {
    return [
      Suggestion<SlashMenuItem, SlashMenuItem>({
        editor: this.editor,
        pluginKey: new PluginKey('slashCommand'),
        char: '/',
        initialItems: [...SLASH_MENU_ITEMS],
        items: ({ query }) => [...filterSlashMenuItems(query)],
        // Within code a slash is a slash.
        allow: ({ state, range }) => !state.doc.resolve(range.from).parent.type.spec.code,
        command: ({ editor, range, props }) => props.command(editor, range),
        render: createSlashMenu,
      }),
    ]
  },
})

const createSlashMenu: SuggestionOptions<SlashMenuItem, SlashMenuItem>['render'] = () => {
  let menu: ReactRenderer<SlashMenuKeys> | undefined
  let clientRect: SlashMenuProps['clientRect']

  const viewProps = ({ items, command }: SlashMenuProps) => ({ items, command })

  /** At the caret, also after the text was scrolled. */
  function place() {
    const caret = clientRect?.()
    const list = menu?.element.firstElementChild
    if (!caret || !(list instanceof HTMLElement)) return
    const { left, top } = placeFloatingMenu(caret, list.getBoundingClientRect(), 'under')
    list.style.left = `${left / pageZoom()}px`
    list.style.top = `${top / pageZoom()}px`
  }

  function close() {
    window.removeEventListener('scroll', place, true)
    menu?.element.remove()
    menu?.destroy()
    menu = undefined
  }

  return {
    onStart(props) {
      menu = new ReactRenderer(SlashMenuList, { editor: props.editor, props: viewProps(props) })
      document.body.append(menu.element)
      clientRect = props.clientRect
      place()
      window.addEventListener('scroll', place, true)
    },
    onUpdate(props) {
      if (!menu) return
      menu.updateProps(viewProps(props))
      clientRect = props.clientRect
      // The new list has its size after the next drawing.
      requestAnimationFrame(place)
    },
    onKeyDown({ event }) {
      if (!menu) return false
      if (event.key !== 'Escape') return menu.ref?.press(event) ?? false
      close()
      return true
    },
    onExit: close,
  }
}
