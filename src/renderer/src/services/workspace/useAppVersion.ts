import { useEffect, useState } from 'react'
import { usePlatform } from '../session/platform'

/** The version of the program. The web page has none of its own. */
export function useAppVersion(): string {
  const { bridge } = usePlatform()
  const [version, setVersion] = useState('0.1.0')
  useEffect(() => {
    bridge?.app
      .getVersion()
      .then(setVersion, (failure) => console.warn('Failed to read app version.', failure))
  }, [bridge])
  return version
}
