import { ArrowLeft } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { BrandMark } from '@renderer/features/branding'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { DeploymentBranding } from '@renderer/services/session/branding'
import './AuthScreen.css'

export interface BackAction {
  label: string
  onClick(): void
  waiting?: boolean
}

interface AuthScreenProps {
  /** Names the screen for assistive technology; without it the heading does. */
  label?: string
  back?: BackAction
  branding: Pick<DeploymentBranding, 'displayName' | 'logoUrl'>
  /** The small line under the name. */
  detail?: string | null
  heading: string
  text?: string
  /** A form with many fields, which leaves less room for everything else. */
  isLong?: boolean
  className?: string
  children?: ReactNode
}

/** A screen from before the workspace: whose it is, what to do there, and the form for it. */
export function AuthScreen({
  label,
  back,
  branding,
  detail,
  heading,
  text,
  isLong,
  className,
  children,
}: AuthScreenProps) {
  const headingId = useId()
  const { displayName, logoUrl } = branding
  return (
    <section
      className={classNames('auth-screen', isLong && 'auth-screen--long')}
      aria-label={label}
      aria-labelledby={label ? undefined : headingId}
    >
      <div className="auth-screen-column">
        {back && <BackButton {...back} />}
        <div className="auth-screen-brand">
          <BrandMark logoUrl={logoUrl} appName={displayName} />
          <div className="auth-screen-names">
            <p className="auth-screen-name">{displayName}</p>
            {detail && <p className="auth-screen-detail">{detail}</p>}
          </div>
        </div>
        <div className={className}>
          <h1 id={headingId}>{heading}</h1>
          {text && <p className="auth-screen-text">{text}</p>}
          {children}
        </div>
      </div>
    </section>
  )
}

const BackButton = ({ label, onClick, waiting }: BackAction) => (
  <span className="auth-screen-back">
    <IconButton variant="borderless" aria-label={label} waiting={waiting} onClick={onClick}>
      <ArrowLeft />
    </IconButton>
  </span>
)
