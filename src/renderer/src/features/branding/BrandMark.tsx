import { useState } from 'react'
import productLogo from '@renderer/kit/assets/loomwell-logo.png'
import { classNames } from '@renderer/kit/controls/classNames'
import './BrandMark.css'

interface BrandMarkProps {
  className?: string
  /** The product's own logo stands in for none, and for one that cannot be loaded. */
  logoUrl?: string | null
  appName?: string
}

export function BrandMark({ className, logoUrl, appName = 'Loomwell' }: BrandMarkProps) {
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null)
  const isUsable = logoUrl && logoUrl !== brokenUrl
  return (
    <div className={classNames('brand-mark', className)} role="img" aria-label={appName}>
      <img
        src={isUsable ? logoUrl : productLogo}
        alt=""
        decoding="sync"
        onError={() => setBrokenUrl(logoUrl ?? null)}
      />
    </div>
  )
}
