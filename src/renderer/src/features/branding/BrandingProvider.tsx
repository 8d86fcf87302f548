import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import { DEFAULT_BRANDING, type DeploymentBranding } from '@renderer/services/session/branding'
import { usePlatform } from '@renderer/services/session/platform'

const BrandingContext = createContext<DeploymentBranding>(DEFAULT_BRANDING)

/** The name and logo of the deployment that the window shows. */
export const useBranding = (): DeploymentBranding => useContext(BrandingContext)

interface BrandingProviderProps {
  /** The deployment's origin. */
  baseUrl: string | null
  children: ReactNode
}

export function BrandingProvider({ baseUrl, children }: BrandingProviderProps) {
  const remembered = useRememberedBranding(baseUrl)
  const answered = useAnsweredBranding(baseUrl, remembered !== null)
  const branding = answered ?? remembered ?? DEFAULT_BRANDING
  return <BrandingContext value={branding}>{children}</BrandingContext>
}

/** What the deployment has said. Nobody shall sign in to one under the name of another. */
function useAnsweredBranding(
  baseUrl: string | null,
  isRemembered: boolean,
): DeploymentBranding | null {
  const { brandings } = usePlatform()
  const version = useStore(brandings.version)
  const [answered, setAnswered] = useState<{
    baseUrl: string
    branding: DeploymentBranding
  } | null>(null)

  useEffect(() => {
    if (!baseUrl) return
    const ask = () => {
      let isCurrent = true
      void brandings.fetchDeploymentBranding(baseUrl).then((branding) => {
        // One that does not answer just now is still called what it was.
        if (isCurrent && branding.resolved) setAnswered({ baseUrl, branding })
      })
      return () => {
        isCurrent = false
      }
    }
    return isRemembered ? onceSeen(ask) : ask()
  }, [brandings, baseUrl, version, isRemembered])

  return answered?.baseUrl === baseUrl ? answered.branding : null
}

/** What the program has known of the deployment since an earlier start. */
function useRememberedBranding(baseUrl: string | null): DeploymentBranding | null {
  const { roster } = usePlatform()
  const { displayName, logoUrl } =
    useStore(roster.store, ({ instances }) =>
      instances.find((instance) => instance.baseUrl === `${baseUrl}/v1`),
    ) ?? {}
  return useMemo(
    () =>
      // Without an answer about its logo, the name is only made of its address.
      displayName && logoUrl !== undefined ? { displayName, logoUrl, resolved: false } : null,
    [displayName, logoUrl],
  )
}
