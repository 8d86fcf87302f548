import { Inbox } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const InboxPage = () => (
  <ComingPage
    icon={Inbox}
    title="Inbox"
    promise="What people and agents want you to know, and what waits for your answer."
  />
)
