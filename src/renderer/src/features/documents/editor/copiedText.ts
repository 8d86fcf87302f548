import type { Fragment } from '@tiptap/pm/model'

/** For programs that take text alone, as browsers copy a page: items below each other, the cells of a row side by side. */
export function copiedText(blocks: Fragment, isInner = false): string {
  const kind = blocks.firstChild?.type.name ?? ''
  const between = /^table(Cell|Header)$/.test(kind)
    ? '\t'
    : isInner || kind === 'tableRow'
      ? '\n'
      : '\n\n'
  return blocks.content
    .filter(({ isAtom }) => !isAtom)
    .map(({ isTextblock, content }) =>
      isTextblock
        ? content.textBetween(0, content.size, '', ({ type }) =>
            type.name === 'hardBreak' ? '\n' : '',
          )
        : copiedText(content, true),
    )
    .join(between)
}
