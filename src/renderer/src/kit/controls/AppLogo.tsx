import { appLogoFor } from '../assets/appLogos/appLogos'
import { classNames } from './classNames'
import './AppLogo.css'

interface AppLogoProps {
  /** "notion", for instance. An application without a logo shows its first letter. */
  appKey: string | null | undefined
  label: string
}

/** Decorates a row that says in words which application it is about. */
export function AppLogo({ appKey, label }: AppLogoProps) {
  const logo = appLogoFor(appKey)
  const [letter = '?'] = label.trim()
  return (
    <span className={classNames('app-logo', !logo && 'app-logo--letter')} aria-hidden="true">
      {logo ? <img src={logo} alt="" /> : letter}
    </span>
  )
}
