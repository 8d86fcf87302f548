/** Command centre, editor and runs are one area. */
export const isWorkflowRoute = (path: string): boolean =>
  path === '/workflows' || path.startsWith('/workflows/')
