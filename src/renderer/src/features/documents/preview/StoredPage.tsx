import { useState } from 'react'
import { PageFrame } from '../frames/PageFrame'
import type { ImagePlace } from '../images/documentImages'

interface StoredPageProps {
  html: string
  title: string
  place: ImagePlace
}

/** An HTML document as it is stored. Nothing that happens in it is kept. */
export function StoredPage({ html, title, place }: StoredPageProps) {
  const [page, setPage] = useState({ id: 0, html })
  if (page.html !== html) setPage({ id: page.id + 1, html })
  return <PageFrame newest={page} title={title} place={place} />
}
