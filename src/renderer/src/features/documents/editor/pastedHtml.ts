/** What this editor has copied itself is exact already. */
const isOwn = (html: string) => html.includes('data-pm-slice')

/** Turns what office programs put on the clipboard into the lists and tables that people see there. */
export function tidyPastedHtml(html: string): string {
  if (isOwn(html) || !/<table|mso-list:/i.test(html)) return html
  // Nothing is loaded or run in such a page.
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const table of page.querySelectorAll('table')) tidyTable(table, page)
  makeLists(page)
  return page.body.innerHTML
}

/**
 * Their tables have no head, but widths, and numbers that stand right. Markdown knows only tables with a head and
 * aligned columns: any other would be stored as HTML.
 */
function tidyTable(table: HTMLTableElement, page: Document) {
  for (const column of table.querySelectorAll('col')) column.remove()
  if (table.querySelector('table, [colspan], [rowspan]')) return
  const rows = Array.from(table.querySelectorAll('tr'), ({ children }) => Array.from(children))
  const [head = [], ...others] = rows
  if (others.length === 0) return
  for (const [at, first] of head.entries()) {
    const title = page.createElement('th')
    title.append(...first.childNodes)
    first.replaceWith(title)
    alignColumn(
      title,
      others.flatMap((row) => row[at] ?? []),
    )
  }
}

/** As its cells stand, if they all stand alike. */
function alignColumn(title: Element, cells: Element[]) {
  const alignments = cells
    .filter((cell) => cell.textContent?.trim())
    .map((cell) => {
      const style = /text-align:\s*(\w+)/.exec(cell.getAttribute('style') ?? '')?.[1]
      return style ?? cell.getAttribute('align')?.toLowerCase() ?? ''
    })
  const [align = '', ...others] = new Set(alignments)
  for (const cell of [title, ...cells]) {
    cell.removeAttribute('style')
    cell.removeAttribute('align')
    if (others.length === 0 && /^(center|right)$/.test(align)) cell.setAttribute('align', align)
  }
}

/** Their lists are paragraphs, each with its depth and its sign. */
function makeLists(page: Document) {
  /** The lists around the last item, the innermost last. */
  let lists: Element[] = []
  for (const item of page.querySelectorAll('[style*="mso-list:"]')) {
    const [, depth] = /mso-list:[^;]*\blevel(\d)/.exec(item.getAttribute('style') ?? '') ?? []
    if (!depth) continue
    const sign = item.querySelector('[style*="mso-list:Ignore"]')
    const kind = /[\p{L}\d][.)]/u.test(sign?.textContent ?? '') ? 'ol' : 'ul'
    sign?.remove()
    if (item.previousElementSibling !== lists[0]) lists = []
    lists.length = Math.min(lists.length, Number(depth))
    if (lists.length === Number(depth) && lists.at(-1)?.localName !== kind) lists.pop()
    while (lists.length < Number(depth)) {
      const list = page.createElement(kind)
      const around = lists.at(-1)
      if (around)
        (around.lastElementChild ?? around.appendChild(page.createElement('li'))).append(list)
      else item.before(list)
      lists.push(list)
    }
    const entry = page.createElement('li')
    entry.append(...item.childNodes)
    lists.at(-1)?.append(entry)
    item.remove()
  }
}
