import type { Editor } from '@tiptap/core'
import { EditorContent, useEditorState } from '@tiptap/react'
import { Bold, Code, Italic, Link, List, ListOrdered, type LucideIcon, Quote } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { type DocumentEditor, loadTextEditor, ToolButton } from '@renderer/features/documents'
import { Toolbar } from '@renderer/kit/controls/Toolbar'
import { TextPromptDialog } from '@renderer/kit/controls/TextPromptDialog'

interface EmailBodyEditorProps {
  /** Markdown. */
  value: string
  /** Nobody can write while it is on its way. */
  isWaiting?: boolean
  /** Somebody has opened the e-mail to go on in its text. */
  takesFocus?: boolean
  onChange: (markdown: string) => void
}

/** The text of an e-mail, with its formatting above. */
export function EmailBodyEditor({
  value,
  isWaiting = false,
  takesFocus = false,
  onChange,
}: EmailBodyEditorProps) {
  const [field, setField] = useState<DocumentEditor | null>(null)
  const last = useRef(value)

  const change = useEffectEvent((text: string) => {
    last.current = text
    onChange(text)
  })
  const open = useEffectEvent((createTextEditor: Awaited<ReturnType<typeof loadTextEditor>>) => {
    last.current = value
    const created = createTextEditor({
      text: value,
      label: 'Email body',
      placeholder: 'Write your email…',
      onChange: () => change(created.text()),
    })
    setField(created)
    return created
  })
  useEffect(() => {
    let isLeft = false
    let created: DocumentEditor | undefined
    void loadTextEditor().then((createTextEditor) => {
      if (!isLeft) created = open(createTextEditor)
    })
    return () => {
      isLeft = true
      created?.destroy()
    }
  }, [])

  useEffect(() => {
    if (!field || value === last.current) return
    last.current = value
    if (field.text() !== value) field.showText(value)
  }, [field, value])

  useEffect(() => field?.editor.setEditable(!isWaiting, false), [field, isWaiting])

  useEffect(() => {
    if (takesFocus) field?.editor.commands.focus('start')
  }, [field, takesFocus])

  if (!field) return null
  return (
    <>
      <EmailToolbar editor={field.editor} isWaiting={isWaiting} />
      <EditorContent editor={field.editor} className="email-body" />
    </>
  )
}

const FORMATS: readonly { name: string; label: string; icon: LucideIcon }[] = [
  { name: 'bold', label: 'Bold', icon: Bold },
  { name: 'italic', label: 'Italic', icon: Italic },
  { name: 'link', label: 'Link', icon: Link },
  { name: 'bulletList', label: 'Bulleted list', icon: List },
  { name: 'orderedList', label: 'Numbered list', icon: ListOrdered },
  { name: 'blockquote', label: 'Quote', icon: Quote },
  { name: 'code', label: 'Code', icon: Code },
]

function toggleFormat(editor: Editor, name: string) {
  const chain = editor.chain().focus()
  if (name === 'blockquote') chain.toggleWrap(name).run()
  else if (name.endsWith('List')) chain.toggleList(name, 'listItem').run()
  else chain.toggleMark(name).run()
}

function EmailToolbar({ editor, isWaiting }: { editor: Editor; isWaiting: boolean }) {
  const [isAskingForLink, setIsAskingForLink] = useState(false)
  const active = useEditorState({
    editor,
    selector: () => FORMATS.map(({ name }) => name).filter((name) => editor.isActive(name)),
  })

  return (
    <Toolbar className="email-toolbar" label="Formatting">
      {FORMATS.map(({ name, label, icon: Icon }) => (
        <ToolButton
          key={name}
          label={label}
          isOn={active.includes(name)}
          waiting={isWaiting}
          onClick={() => (name === 'link' ? setIsAskingForLink(true) : toggleFormat(editor, name))}
        >
          <Icon />
        </ToolButton>
      ))}
      {isAskingForLink && (
        <TextPromptDialog
          message="Link URL"
          initialText={editor.getAttributes('link').href ?? 'https://'}
          confirmLabel="Apply link"
          onAnswer={(answer) => setLink(editor, answer.trim())}
          onClose={() => setIsAskingForLink(false)}
        />
      )}
    </Toolbar>
  )
}

/** An address that nobody has completed is none. */
function setLink(editor: Editor, href: string) {
  const chain = editor.chain().focus().extendMarkRange('link')
  if (/^(https?:\/\/)?$/.test(href)) chain.unsetLink().run()
  else if (!editor.state.selection.empty || editor.isActive('link')) chain.setLink({ href }).run()
  else
    chain
      .insertContent({ type: 'text', text: href, marks: [{ type: 'link', attrs: { href } }] })
      .run()
}
