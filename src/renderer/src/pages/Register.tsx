/*
 * Stands at the place of account creation with a page that announces the form; closing it leads to
 * "/".
 */
import { UserPlus } from 'lucide-react'
import { useNavigate } from 'react-router'
import { ComingPage } from './coming/ComingPage'

export function Register() {
  const navigate = useNavigate()
  return (
    <ComingPage
      icon={UserPlus}
      title="Create account"
      promise="A form to open your own account on this deployment."
      onClose={() => navigate('/')}
    />
  )
}
