/*
 * Moves through a gallery with two buttons and the left and right arrow keys. Both ways hand the
 * neighbour from the props to onOpen; the position is not kept here but comes back as new props.
 * The keys are heard on the window, so they work wherever the focus is, apart from the cases that
 * stepByKey turns away.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { takesText } from '@renderer/kit/lib/takesText'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { GalleryPosition } from './imageGallery'

interface GalleryNavigationProps extends GalleryPosition {
  onOpen(image: KnowledgeTreeEntry): void
}

/** There, the arrow keys are not meant for what lies behind. */
const isAbovePage = (target: EventTarget | null) =>
  target instanceof HTMLElement && target.closest('.floating-menu, [aria-modal="true"]') !== null

/** Steps through the images of a folder, also by the arrow keys. */
export function GalleryNavigation({
  index,
  total,
  previous,
  next,
  onOpen,
}: GalleryNavigationProps) {
  // An effect event sees the props of the latest render. The listener is added only once, and
  // would otherwise go on stepping from the image that was open at that time.
  const stepByKey = useEffectEvent((event: KeyboardEvent) => {
    const { key, metaKey, ctrlKey, altKey, defaultPrevented, target } = event
    // Combinations such as Alt+Left, which goes back in many browsers, keep their meaning, and a
    // key that another handler has dealt with is not used twice.
    if (defaultPrevented || metaKey || ctrlKey || altKey) return
    // In a text field, the arrows move the caret.
    if (takesText(target) || isAbovePage(target)) return
    const image = key === 'ArrowLeft' ? previous : key === 'ArrowRight' ? next : null
    // At either end the neighbour is null, and the key keeps its default effect, such as
    // scrolling.
    if (!image) return
    event.preventDefault()
    onOpen(image)
  })
  useEffect(() => {
    window.addEventListener('keydown', stepByKey)
    return () => window.removeEventListener('keydown', stepByKey)
  }, [])

  return (
    <div className="gallery-navigation" role="group" aria-label="Image gallery navigation">
      <Tooltip text="Previous image (←)">
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Previous image"
          disabled={!previous && 'This is the first image.'}
          onClick={() => previous && onOpen(previous)}
        >
          <ChevronLeft />
        </IconButton>
      </Tooltip>
      <span aria-live="polite">
        {index} of {total}
      </span>
      <Tooltip text="Next image (→)">
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Next image"
          disabled={!next && 'This is the last image.'}
          onClick={() => next && onOpen(next)}
        >
          <ChevronRight />
        </IconButton>
      </Tooltip>
    </div>
  )
}
