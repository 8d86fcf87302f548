import { ActivityIcon, isActivityImage } from '@renderer/features/transcript'

interface ConnectorLogoProps {
  name: string
  logoKey: string
}

/** The mark of an application, else the first letter of its name. */
export const ConnectorLogo = ({ name, logoKey }: ConnectorLogoProps) =>
  isActivityImage(logoKey) ? (
    <ActivityIcon iconKey={logoKey} />
  ) : (
    <span className="connector-letter" aria-hidden="true">
      {name.trim().charAt(0).toUpperCase() || '?'}
    </span>
  )
