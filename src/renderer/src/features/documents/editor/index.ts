export { EditorSurface, type EditorSurfaceProps } from './EditorSurface'
