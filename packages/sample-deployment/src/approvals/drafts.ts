/*
 * Makes sure that a person has a small set of draft documents, and a picture belonging to one of
 * them, then returns their nodes. Whatever exists is reused as it is and just what is missing gets
 * created, so repeated calls make no duplicates.
 */
import { companionFolder, type KnowledgeNode } from '../data/knowledge/nodes.ts'
import type { KnowledgeStore } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'

const FOLDER = '~/Drafts'
const TEXTS = {
  'Names.md': '# Names\n\nAlba, Vinter, Ljus. Alba is free in the register.\n',
  'Box.md': '# Box\n\nOne lamp, one plug, one sheet of paper.\n',
  'Photos.md': '# Photos\n\nThe lamp by the window, in the evening.\n',
  'Slogans.md': '# Slogans\n\nLight that stays out of the way.\n',
}

/** A few papers of a person's own, there anew whenever an agent wants to do something to them. */
export function draftsOf(knowledge: KnowledgeStore, user: Person) {
  knowledge.ensureFolder(FOLDER, user)
  const fetch = (name: keyof typeof TEXTS): KnowledgeNode => {
    const path = `${FOLDER}/${name}`
    const known = knowledge.find(path, user)
    // A draft that was edited keeps its text; the one in `TEXTS` is used when nothing is at the
    // path.
    if (known) return known
    const content = TEXTS[name]
    return knowledge.create({ kind: 'document', path, content, classification: 'internal' }, user)
  }
  // Fetched first, because its path decides where the picture goes and its classification is
  // passed on to it.
  const photos = fetch('Photos.md')
  const images = companionFolder(photos.path)
  const picture = `${images}/lamp.webp`
  if (!knowledge.find(picture, user)) {
    const original = knowledge.nodes.find(({ content_type }) => content_type === 'image/webp')
    knowledge.ensureFolder(images, user)
    // The bytes are borrowed from the first WebP file in the store. If there is none, the picture
    // is created with null bytes and a null type.
    const { bytes = null, content_type = null } = original ?? {}
    const { classification } = photos
    knowledge.create({ kind: 'file', path: picture, bytes, content_type, classification }, user)
  }
  return {
    folder: knowledge.open(FOLDER, user).node,
    names: fetch('Names.md'),
    box: fetch('Box.md'),
    slogans: fetch('Slogans.md'),
    photos,
  }
}
