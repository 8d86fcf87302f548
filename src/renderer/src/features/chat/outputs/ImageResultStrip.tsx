import { Plus } from 'lucide-react'
import { useState } from 'react'
import type { ImageResult } from '@renderer/features/transcript'
import { pressable } from '@renderer/kit/controls/pressable'
import { Spinner } from '@renderer/kit/controls/Spinner'
import './outputs.css'

const TILE_HEIGHT_PX = 300
const MIN_TILE_WIDTH_PX = 130
const MAX_TILE_WIDTH_PX = 450

function tileWidth({ width, height }: Pick<ImageResult, 'width' | 'height'>): number {
  if (!width || !height) return TILE_HEIGHT_PX
  const scaled = Math.round((TILE_HEIGHT_PX * width) / height)
  return Math.min(MAX_TILE_WIDTH_PX, Math.max(MIN_TILE_WIDTH_PX, scaled))
}

const attributionTitle = ({ photographer, sourceUrl }: ImageResult): string =>
  `${photographer ? `Photo by ${photographer}` : 'Photo via Pexels'} — ${sourceUrl}`

interface ImageResultStripProps {
  results: readonly ImageResult[]
  attachingIds?: ReadonlySet<string>
  onAttach: (result: ImageResult) => void
}

/** Images that an agent has found; a press puts one into the message that is being written. */
export function ImageResultStrip({ results, attachingIds, onAttach }: ImageResultStripProps) {
  if (results.length === 0) return null
  return (
    <ul
      className="image-results"
      // Browsers leave what has the focus half out of view.
      onFocus={({ target }) => target.scrollIntoView({ block: 'nearest', inline: 'nearest' })}
    >
      {results.map((result) => (
        <li key={result.id}>
          <ImageTile
            result={result}
            isAttaching={attachingIds?.has(result.id) ?? false}
            onAttach={onAttach}
          />
        </li>
      ))}
    </ul>
  )
}

interface ImageTileProps extends Pick<ImageResultStripProps, 'onAttach'> {
  result: ImageResult
  isAttaching: boolean
}

function ImageTile({ result, isAttaching, onAttach }: ImageTileProps) {
  const { alt, attachUrl, width, height } = result
  const [isBroken, setIsBroken] = useState(false)
  const name = typeof alt === 'string' && alt ? alt : 'image'
  return (
    <button
      type="button"
      className="image-result"
      style={{ width: tileWidth(result), height: TILE_HEIGHT_PX }}
      aria-label={isAttaching ? `Attaching ${name}…` : `Attach ${name}`}
      title={attributionTitle(result)}
      onClick={() => onAttach(result)}
      {...pressable({ waiting: isAttaching })}
    >
      {!isBroken && (
        <img
          src={attachUrl}
          alt={typeof alt === 'string' ? alt : ''}
          width={width || undefined}
          height={height || undefined}
          loading="lazy"
          referrerPolicy="no-referrer"
          onError={() => setIsBroken(true)}
        />
      )}
      <span className="image-result-mark">{isAttaching ? <Spinner /> : <Plus />}</span>
    </button>
  )
}
