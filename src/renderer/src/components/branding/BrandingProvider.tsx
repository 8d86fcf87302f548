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
  const [branding, setBranding] = useState(DEFAULT_BRANDING)

  useEffect(() => {
    let isCurrent = true
    const answer = baseUrl ? brandings.fetchDeploymentBranding(baseUrl) : DEFAULT_BRANDING
    void Promise.resolve(answer).then((next) => {
      if (isCurrent) setBranding(next)
    })
    return () => {
      isCurrent = false
    }
  }, [brandings, baseUrl, version])

  return <BrandingContext value={baseUrl ? branding : DEFAULT_BRANDING}>{children}</BrandingContext>
}
