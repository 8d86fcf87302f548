export interface CellWidthAttributes {
  colwidth?: string
  style?: string
}

/** The HTML attributes that keep the widths of a cell's columns, for readers and for the next editing. */
export function renderColumnWidths({ colwidth }: { colwidth?: unknown }): CellWidthAttributes {
  if (!Array.isArray(colwidth)) return {}
  const widths: unknown[] = colwidth
  const isWidth = (width: unknown): width is number => Number.isFinite(width) && Number(width) >= 0
  if (!widths.every(isWidth) || !widths.some((width) => width > 0)) return {}
  const attributes = { colwidth: widths.join(',') }
  if (widths.includes(0)) return attributes
  const total = widths.reduce((sum, width) => sum + width, 0)
  return { ...attributes, style: `width: ${total}px; max-width: none` }
}
