import { Ellipsis, Folder, MessageCircle, NotebookText, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import {
  FloatingMenuItem,
  FloatingMenuLabel,
  FloatingMenuSeparator,
} from '@renderer/kit/controls/FloatingMenu'
import type { FloatingMenuPlacement } from '@renderer/kit/controls/floatingPlacement'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ListBoxButton } from '@renderer/kit/controls/ListBoxButton'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { toast } from '@renderer/kit/toasts/toastStore'
import { KitRow, KitSection } from './KitSection'

export function MenusSection() {
  return (
    <KitSection title="Menus, tooltips and tabs">
      <KitRow label="menus">
        <ConversationMenu placement="below" />
        <ConversationMenu placement="beside" />
      </KitRow>
      <KitRow label="explained choices">
        <AccessChoice />
      </KitRow>
      <KitRow label="tooltips">
        <Tooltip text="Chats" placement="right">
          <IconButton variant="borderless" aria-label="Show chats">
            <MessageCircle />
          </IconButton>
        </Tooltip>
        <Button disabled="Only an administrator can change this. Ask Ines, or wait until the migration of the warehouse has ended.">
          Change
        </Button>
      </KitRow>
      <KitTabs />
      <KitWorkspaceTabs />
    </KitSection>
  )
}

const ACCESS = [
  { value: 'read', label: 'Can read', help: 'Opens documents and searches them' },
  { value: 'write', label: 'Can write', help: 'Changes documents, too' },
  { value: 'own', label: 'Owner', help: 'Only an owner can name another', disabled: true },
] as const

function AccessChoice() {
  const [access, setAccess] = useState<(typeof ACCESS)[number]['value']>('read')
  return (
    <ListBoxButton label="Access" value={access} options={ACCESS} onChoose={setAccess}>
      {ACCESS.find(({ value }) => value === access)?.label}
    </ListBoxButton>
  )
}

function ConversationMenu({ placement }: { placement: FloatingMenuPlacement }) {
  const say = (text: string) => () => toast.info(text)
  return (
    <MenuButton label={`Conversation, ${placement}`} placement={placement} icon={<Ellipsis />}>
      <FloatingMenuItem icon={<Pencil />} onSelect={say('Renamed')}>
        Rename
      </FloatingMenuItem>
      <FloatingMenuSeparator />
      <FloatingMenuLabel>Move to project</FloatingMenuLabel>
      <FloatingMenuItem icon={<Folder />} disabled="It is there already." onSelect={say('Moved')}>
        General
      </FloatingMenuItem>
      <FloatingMenuItem icon={<Folder />} onSelect={say('Moved')}>
        Colour contrast on packaging for every country
      </FloatingMenuItem>
      <FloatingMenuSeparator />
      <FloatingMenuItem icon={<Trash2 />} danger onSelect={say('Deleted')}>
        Delete
      </FloatingMenuItem>
    </MenuButton>
  )
}

function KitTabs() {
  const [value, setValue] = useState('summary')
  return (
    <Tabs
      label="Recording"
      value={value}
      onChange={setValue}
      items={[
        { value: 'summary', label: 'Summary' },
        { value: 'transcript', label: 'Transcript' },
        { value: 'people', label: 'People' },
        { value: 'details', label: 'Details' },
      ]}
      actions={<Button size="xs">Share</Button>}
    >
      <p className="kit-panel">The {value} of this recording.</p>
    </Tabs>
  )
}

const FILES = ['Weekly report', 'Supplier onboarding for the four new countries in the south']

function KitWorkspaceTabs() {
  const [files, setFiles] = useState(FILES)
  const [value, setValue] = useState('chat')
  function close(file: string) {
    setFiles(files.filter((other) => other !== file))
    if (value === file) setValue('chat')
  }
  return (
    <Tabs
      label="Workspace tabs"
      variant="workspace"
      value={value}
      onChange={setValue}
      items={[
        { value: 'chat', label: 'Chat', icon: <MessageCircle /> },
        ...files.map((file) => ({
          value: file,
          label: file,
          title: file,
          icon: <NotebookText />,
          close: { label: `Close ${file}`, onClose: () => close(file) },
        })),
      ]}
    >
      <p className="kit-panel">{value}</p>
    </Tabs>
  )
}
