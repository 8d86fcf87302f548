import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { PersonIdentity } from '@renderer/kit/controls/PersonIdentity'
import { RowActionsMenu } from '@renderer/kit/controls/RowActionsMenu'
import { SearchField } from '@renderer/kit/controls/SearchField'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { toast } from '@renderer/kit/toasts/toastStore'
import { KitSection } from './KitSection'

const RECORDINGS = [
  { title: 'Supplier call', detail: 'Sep 4, 42 min' },
  {
    title: 'Everything that was said about packaging in the second reseller round',
    detail: 'Sep 2, 1 h 12 min',
  },
  { title: 'Weekly', detail: 'Aug 30, 25 min' },
]
const PEOPLE = [
  {
    name: 'Maria Sousa',
    email: 'maria@northlight.example',
    isSelf: true,
    tone: 'good',
    status: 'Active',
  },
  {
    name: ' ',
    email: 'tomas.with.a.very.long.address@northlight.example',
    detail: 'Invited Sep 3',
    tone: 'neutral',
    status: 'Invited',
  },
  {
    name: 'Ines',
    email: 'ines@northlight.example',
    detail: 'Administrator',
    tone: 'warn',
    status: 'Locked',
  },
] as const

export function ListsSection() {
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState('Supplier call')
  const say = (text: string) => () => toast.info(text)
  return (
    <KitSection title="Lists">
      <div className="kit-columns">
        <div className="kit-list">
          <SearchField label="Search recordings" value={query} onChange={setQuery} />
          {RECORDINGS.map(({ title, detail }) => (
            <ListItemCard
              key={title}
              tooltip={title}
              selected={title === selected}
              onSelect={() => setSelected(title)}
              action={
                <IconButton variant="borderless" size="xs" aria-label={`Delete ${title}`}>
                  <Trash2 />
                </IconButton>
              }
            >
              <span className="kit-list-title">{title}</span>
              <span className="kit-list-detail">{detail}</span>
            </ListItemCard>
          ))}
        </div>
        <div className="kit-list">
          {PEOPLE.map(({ tone, status, ...person }) => (
            <div key={person.email} className="kit-person">
              <PersonIdentity {...person} />
              <StatusPill tone={tone}>{status}</StatusPill>
              <RowActionsMenu
                label={`Actions for ${person.email}`}
                actions={[
                  { label: 'Send again', onSelect: say('Sent'), hidden: status !== 'Invited' },
                  { label: 'Change role', onSelect: say('Changed') },
                  {
                    label: 'Unlock',
                    onSelect: say('Unlocked'),
                    disabled: status !== 'Locked' && 'Nothing is locked.',
                  },
                  { label: 'Remove', onSelect: say('Removed'), danger: true },
                ]}
              />
            </div>
          ))}
        </div>
      </div>
      <Disclosure label="Worked for 1m 12s" regionName="Work">
        Read two documents and asked a colleague.
      </Disclosure>
      <Disclosure label={(isOpen) => (isOpen ? 'Hide changes' : 'Show changes')} caret="before">
        A line was added.
      </Disclosure>
    </KitSection>
  )
}
