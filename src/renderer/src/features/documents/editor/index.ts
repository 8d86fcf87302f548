export { EditorSurface, type EditorSurfaceProps } from './EditorSurface'
export { readAhead } from './readAhead'
