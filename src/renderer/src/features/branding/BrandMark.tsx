import { useState } from 'react'
import productLogo from '@renderer/kit/assets/loomwell-logo.png'
import { useStore } from 'zustand'
import { usePlatform } from '@renderer/services/session/platform'
import './BrandMark.css'

interface BrandMarkProps {
  /** The product's own logo stands in for none, and for one that cannot be loaded. */
  logoUrl?: string | null
  appName?: string
}

export function BrandMark({ appName = 'Loomwell', ...props }: BrandMarkProps) {
  const logoUrl = useNewestPicture(props.logoUrl)
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null)
  const isUsable = logoUrl && logoUrl !== brokenUrl
  return (
    <div className="brand-mark" role="img" aria-label={appName}>
      <img
        src={isUsable ? logoUrl : productLogo}
        alt=""
        decoding="sync"
        onError={() => setBrokenUrl(logoUrl ?? null)}
      />
    </div>
  )
}

/**
 * A deployment may serve a new logo under the old address, for which the browser goes on showing the picture
 * that it has. An address with a query may be signed, and stays as it is.
 */
function useNewestPicture(url: string | null = null): string | null {
  const version = useStore(usePlatform().brandings.version)
  return url && version > 0 && !/[?#]|^data:/.test(url) ? `${url}?shown=${version}` : url
}
