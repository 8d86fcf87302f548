import { Bot } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const AgentsPage = () => (
  <ComingPage
    icon={Bot}
    title="Sub-agents"
    promise="The agents that your chats can hand work to, and what each of them may do."
  />
)
