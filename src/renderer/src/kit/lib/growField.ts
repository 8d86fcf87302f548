/**
 * Makes a field as high as its text where the browser knows no `field-sizing`: fields that people can't make higher
 * themselves would hide all but their last lines. Call it after every drawing.
 */
export function growField(field: HTMLElement | null | undefined): void {
  if (!field?.parentElement || Reflect.has(field.style, 'fieldSizing')) return
  if (getComputedStyle(field).resize !== 'none') return
  const frame = field.parentElement.style
  // What stands around the field would move while that is measured.
  frame.minHeight = `${field.parentElement.offsetHeight}px`
  field.style.height = '0'
  const { clientHeight, offsetHeight, scrollHeight } = field
  field.style.height = scrollHeight ? `${scrollHeight + offsetHeight - clientHeight}px` : ''
  frame.minHeight = ''
}
