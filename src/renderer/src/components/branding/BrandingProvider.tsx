import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { DEFAULT_BRANDING, type DeploymentBranding } from '@renderer/session/branding'
import { usePlatform } from '@renderer/session/platform'

const BrandingContext = createContext<DeploymentBranding>(DEFAULT_BRANDING)

/** The name and logo of the deployment that the window shows. */
export const useBranding = (): DeploymentBranding => useContext(BrandingContext)

interface BrandingProviderProps {
  /** The deployment's origin. */
  baseUrl: string | null
  children: ReactNode
}

export function BrandingProvider({ baseUrl, children }: BrandingProviderProps) {
  const answered = useAnsweredBranding(baseUrl)
  const remembered = useRememberedBranding(baseUrl)
  const isAnswered = answered.baseUrl === baseUrl && answered.branding.resolved
  const branding = isAnswered ? answered.branding : (remembered ?? answered.branding)
  return <BrandingContext value={baseUrl ? branding : DEFAULT_BRANDING}>{children}</BrandingContext>
}

/** What the deployment says; until it does, the answer of the one before. */
function useAnsweredBranding(baseUrl: string | null) {
  const { brandings } = usePlatform()
  const version = useStore(brandings.version)
  const [answered, setAnswered] = useState({ baseUrl, branding: DEFAULT_BRANDING })

  useEffect(() => {
    let isCurrent = true
    const answer = baseUrl ? brandings.fetchDeploymentBranding(baseUrl) : DEFAULT_BRANDING
    void Promise.resolve(answer).then((branding) => {
      if (!isCurrent) return
      // One that does not answer just now is still called what it was.
      setAnswered((before) =>
        branding.resolved || before.baseUrl !== baseUrl ? { baseUrl, branding } : before,
      )
    })
    return () => {
      isCurrent = false
    }
  }, [brandings, baseUrl, version])

  return answered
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
