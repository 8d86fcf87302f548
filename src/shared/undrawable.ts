/** What a drawing becomes that would keep a window busy for ever. Pages take it for no picture; people can save it. */
export const UNDRAWABLE_TYPE = 'application/x-undrawable'
