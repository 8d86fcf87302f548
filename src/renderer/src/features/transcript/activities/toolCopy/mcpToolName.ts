const upperFirst = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

/** Reads a tool's technical name as words: `list_open_issues` as "List open issues". */
export const humanizeMcpToolName = (tool: string): string =>
  upperFirst(
    tool
      .replace(/[_-]+/g, ' ')
      .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
      .replace(/\s+/g, ' ')
      .trim(),
  )

/** Reads a server's technical name as a title: `google_maps` as "Google Maps". */
export const titleCaseMcpName = (slug: string): string =>
  slug.split(/[_-]+/).filter(Boolean).map(upperFirst).join(' ')
