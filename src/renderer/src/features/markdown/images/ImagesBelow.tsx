import type { Element, ElementContent } from 'hast'
import { createContext, type HTMLAttributes, use } from 'react'
import { textOf } from '../figures/build'
import { SurfaceContext } from '../surface'
import { mayBeImage } from './imagePaths'
import { ImageLink } from './MarkdownImage'

type Links = readonly Element[]

/** The links whose images stand below the text around them. */
export const ImagesBelowContext = createContext<Links>([])

const BLOCKS = ['p', 'ul', 'ol', 'div', 'blockquote', 'table', 'pre', 'details']

/** The links to images within a sentence. One that stands alone gives its place to the image. */
function imageLinksIn({ children }: Element): Links {
  const links: Element[] = []
  let hasWords = false
  function read(node: ElementContent) {
    if (node.type === 'text') hasWords ||= node.value.trim() !== ''
    if (node.type !== 'element' || BLOCKS.includes(node.tagName)) return
    if (node.tagName === 'a' && mayBeImage(String(node.properties['href']))) links.push(node)
    else node.children.forEach(read)
  }
  children.forEach(read)
  return hasWords ? links : []
}

/** Draws a block of text with the images below it that its words lead to. */
export const withImagesBelow = (Tag: 'p' | 'li' | 'td') =>
  function TextBlock({
    node,
    children,
    ...attributes
  }: HTMLAttributes<HTMLElement> & { node?: Element }) {
    const links = node ? imageLinksIn(node) : []
    if (links.length === 0) return <Tag {...attributes}>{children}</Tag>
    return (
      <Tag {...attributes}>
        <ImagesBelowContext value={links}>{children}</ImagesBelowContext>
        <ImagesBelow links={links} />
      </Tag>
    )
  }

function ImagesBelow({ links }: { links: Links }) {
  const { renderImageLinks } = use(SurfaceContext)
  if (!renderImageLinks) return null
  return (
    <span className="message-images-below">
      {links.map((link, at) => (
        <ImageLink key={at} href={String(link.properties['href'])} text={textOf(link)}>
          {null}
        </ImageLink>
      ))}
    </span>
  )
}
