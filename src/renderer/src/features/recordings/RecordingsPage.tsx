import { Mic } from 'lucide-react'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

export const RecordingsPage = () => (
  <ComingPage
    icon={Mic}
    title="Recordings"
    promise="Your meetings to listen to again, with transcript, summary and action points."
  />
)
