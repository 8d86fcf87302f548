/** What a drawing becomes that would keep a window busy for ever. Pages take it for no picture; people can save it. */
export const UNDRAWABLE_TYPE = 'application/x-undrawable'

/** Stands in place of such a drawing inside documents and letters, on whatever ground they have. */
export const UNDRAWABLE_NOTE = {
  type: 'image/svg+xml',
  text: `<svg xmlns="http://www.w3.org/2000/svg" width="260" height="32">
    <rect width="100%" height="100%" rx="6" fill="#f6f5f2"/>
    <text x="50%" y="50%" text-anchor="middle" dominant-baseline="central"
      font-family="system-ui,sans-serif" font-size="13" fill="#5d5a53">This picture is too complex to show.</text>
  </svg>`,
}
