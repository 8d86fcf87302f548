import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

/** Says what went wrong in a chat; what can be done about it stands beside. */
export const ChatBanner = ({ message, children }: { message: string; children?: ReactNode }) => (
  <div className="chat-banner" role="alert">
    <CircleAlert aria-hidden="true" />
    <span>{message}</span>
    {children}
  </div>
)
