/** A text from which the deployment makes the draft of a workflow. */
export const isWorkflowFile = ({ path }: { path: string }): boolean =>
  path.toLowerCase().endsWith('.wf.yaml')
