/*
 * Draws a link with a chevron that leads back, to the list of workflows unless told otherwise.
 */
import { ChevronLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from '@renderer/kit/router/Router'
import './WorkflowBack.css'

interface WorkflowBackProps {
  to?: string
  children?: ReactNode
}

export const WorkflowBack = ({ to = '/workflows', children = 'Workflows' }: WorkflowBackProps) => (
  <Link className="workflow-back" to={to}>
    <ChevronLeft />
    {children}
  </Link>
)
