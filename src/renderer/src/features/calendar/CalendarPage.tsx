import { Calendar } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const CalendarPage = () => (
  <ComingPage
    icon={Calendar}
    title="Calendar"
    promise="Your day, week and month, and an agent that plans them with you."
  />
)
