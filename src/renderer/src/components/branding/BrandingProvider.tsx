import { createContext, useContext, useEffect, useState, type ReactNode } from 'react'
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
  const { brandings } = usePlatform()
  const version = useStore(brandings.version)
  const [shown, setShown] = useState({ baseUrl, branding: DEFAULT_BRANDING })

  useEffect(() => {
    let isCurrent = true
    const answer = baseUrl ? brandings.fetchDeploymentBranding(baseUrl) : DEFAULT_BRANDING
    void Promise.resolve(answer).then((branding) => {
      if (!isCurrent) return
      // A deployment that does not answer just now is still called what it was.
      setShown((before) =>
        branding.resolved || before.baseUrl !== baseUrl ? { baseUrl, branding } : before,
      )
    })
    return () => {
      isCurrent = false
    }
  }, [brandings, baseUrl, version])

  return (
    <BrandingContext value={baseUrl ? shown.branding : DEFAULT_BRANDING}>
      {children}
    </BrandingContext>
  )
}
