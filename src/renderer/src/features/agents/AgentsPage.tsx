import { Bot } from 'lucide-react'
import { useRunHistory } from '@renderer/features/agentRuns'
import { ComingPage } from '@renderer/kit/pages/ComingPage'
import './AgentsPage.css'

export function AgentsPage() {
  const { button, panel } = useRunHistory()
  return (
    <div className="agents-page">
      <div>
        <ComingPage
          icon={Bot}
          title="Sub-agents"
          promise="The agents that your chats can hand work to, and what each of them may do."
        />
        {button}
      </div>
      {panel}
    </div>
  )
}
