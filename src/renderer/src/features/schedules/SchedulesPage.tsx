import { CalendarClock } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const SchedulesPage = () => (
  <ComingPage
    icon={CalendarClock}
    title="Schedules"
    promise="Work that agents take up by themselves, once or again and again."
  />
)
