import { CircleAlert } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'

interface EmailErrorProps {
  message: string
  action?: string
  onAction(): void
}

export const EmailError = ({ message, action, onAction }: EmailErrorProps) => (
  <div className="email-error" role="alert">
    <CircleAlert />
    <span>{message}</span>
    {action && <Button onClick={onAction}>{action}</Button>}
  </div>
)
