import { ChevronRight } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { classNames } from './classNames'
import './Disclosure.css'

interface DisclosureProps {
  /** May depend on whether the region is open. */
  label: ReactNode | ((isOpen: boolean) => ReactNode)
  /** The toggle's accessible name, where the label says too little. */
  toggleName?: (isOpen: boolean) => string
  /** Names the region for assistive technology. */
  regionName?: string
  isInitiallyOpen?: boolean
  caret?: 'before' | 'after'
  className?: string
  onOpen?: () => void
  /** Made when the region opens for the first time, and kept from then on. */
  children: ReactNode
}

/** A line that opens and closes a region below it. */
export function Disclosure({
  label,
  toggleName,
  regionName,
  isInitiallyOpen = false,
  caret = 'after',
  className,
  onOpen,
  children,
}: DisclosureProps) {
  const id = useId()
  const [isOpen, setIsOpen] = useState(isInitiallyOpen)
  const [wasOpened, setWasOpened] = useState(isInitiallyOpen)

  function toggle() {
    setIsOpen(!isOpen)
    setWasOpened(true)
    if (!isOpen) onOpen?.()
  }

  return (
    <div className={classNames('disclosure', className)}>
      <button
        type="button"
        className={classNames('disclosure-toggle', `disclosure-toggle--caret-${caret}`)}
        aria-label={toggleName?.(isOpen)}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={toggle}
      >
        {typeof label === 'function' ? label(isOpen) : label}
        <ChevronRight className="disclosure-caret" />
      </button>
      <div
        id={id}
        className="disclosure-region"
        role={regionName && 'region'}
        aria-label={regionName}
        inert={!isOpen}
      >
        {wasOpened && children}
      </div>
    </div>
  )
}
