import type { Fragment } from '@tiptap/pm/model'

/** For programs that take text alone, as browsers copy a page: items below each other, the cells of a row side by side. */
export function copiedText(
  blocks: Fragment,
  between = blocks.firstChild?.type.name === 'tableRow' ? '\n' : '\n\n',
): string {
  return blocks.content
    .filter(({ isAtom }) => !isAtom)
    .map(({ isTextblock, content, type }) =>
      isTextblock
        ? content.textBetween(0, content.size, '', (leaf) =>
            leaf.type.name === 'hardBreak' ? '\n' : '',
          )
        : copiedText(content, type.name === 'tableRow' ? '\t' : '\n'),
    )
    .join(between)
}
