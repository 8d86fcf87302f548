/*
 * Renders an icon button that toggles a floating list of chats and reports the chosen one by its
 * id. Whether the menu is open is the one piece of state kept here. The chats, the active id and
 * the request times come in as props, so a choice shows only once the parent passes new ones.
 */
import { History } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  FloatingMenu,
  FloatingMenuItem,
  FloatingMenuLabel,
} from '@renderer/kit/controls/FloatingMenu'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { localFormat } from '@renderer/kit/lib/localFormat'
import type { BuilderChat } from '@renderer/services/loomwell/agentBuilder/chats'

interface PastChatsProps {
  chats: readonly BuilderChat[]
  /** The one that takes messages. */
  activeChatId: string | null
  /** When the first message was sent, for chats that were open here. */
  firstRequests: ReadonlyMap<string, string>
  onSelect(id: string): void
}

/**
 * Day and time have separate formatters because they describe different moments: the day comes
 * from the creation of the chat, the time from its first request.
 */
const day = localFormat({ month: 'short', day: 'numeric', year: 'numeric' })
const time = localFormat({ hour: 'numeric', minute: '2-digit' })

/** "5 Jan 2026 · 9:00"; the time as far as it is known. */
function chatLabel(
  { created_at, last_message_seq }: Pick<BuilderChat, 'created_at' | 'last_message_seq'>,
  firstRequest?: string,
): string {
  const started = firstRequest && time.format(new Date(firstRequest))
  // With last_message_seq 0 and no known time the label ends in "Empty". With last_message_seq 4
  // and no known time the detail is undefined, and the filter below drops it with its separator,
  // so the day stands alone. A known time wins even over a sequence of 0.
  const detail = last_message_seq === 0 && !started ? 'Empty' : started
  return [day.format(new Date(created_at)), detail].filter(Boolean).join(' · ')
}

/** Opens one of the chats that people had with the Builder. */
export function PastChats({ chats, activeChatId, firstRequests, onSelect }: PastChatsProps) {
  // Passed to the menu as its anchor, so it has to stay on the button that opens it.
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Tooltip text={isOpen ? undefined : 'Past chats'}>
        <IconButton
          ref={button}
          variant="borderless"
          size="sm"
          aria-label={isOpen ? 'Hide past chats' : 'Show past chats'}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <History />
        </IconButton>
      </Tooltip>
      {isOpen && (
        <FloatingMenu
          role="group"
          label="Past builder chats"
          anchorRef={button}
          className="past-chats"
          onClose={() => setIsOpen(false)}
        >
          <FloatingMenuLabel>Past chats</FloatingMenuLabel>
          {chats.length === 0 && <p>No past chats.</p>}
          {chats.map((chat) => (
            <FloatingMenuItem
              key={chat.chat_id}
              aria-current={chat.chat_id === activeChatId || undefined}
              onSelect={() => onSelect(chat.chat_id)}
            >
              {chatLabel(chat, firstRequests.get(chat.chat_id))}
              <small>{chat.status === 'archived' ? 'Archived · read-only' : 'Active'}</small>
            </FloatingMenuItem>
          ))}
        </FloatingMenu>
      )}
    </>
  )
}
