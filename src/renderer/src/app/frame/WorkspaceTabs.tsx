import { MessageCircle } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { WorkflowFileView } from '@renderer/features/reader'
import type { WorkflowFileTabs } from '@renderer/features/workflowGraph'
import { Tabs } from '@renderer/kit/controls/Tabs'
import './WorkspaceTabs.css'

const PAGE = 'primary'

interface WorkspaceTabsProps {
  tabs: WorkflowFileTabs
  /** What the page is called in its tab. */
  label: string
  children: ReactNode
}

/** The page, and a tab for each workflow's file that somebody wants to see in full. */
export function WorkspaceTabs({ tabs, label, children }: WorkspaceTabsProps) {
  const { files, selected } = useStore(tabs.store)
  const shown = files.find(({ documentId }) => documentId === selected)
  return (
    <Tabs
      variant="workspace"
      label="Workspace tabs"
      className="workspace-tabs"
      value={shown?.documentId ?? PAGE}
      items={[
        { value: PAGE, label, icon: <MessageCircle /> },
        ...files.map(({ documentId, title }) => ({
          value: documentId,
          label: title,
          close: {
            label: `Close Workflow tab: ${title}`,
            onClose: () => tabs.close(documentId),
          },
        })),
      ]}
      onChange={(value) => tabs.select(value === PAGE ? null : value)}
    >
      {/* What was begun on the page is still there after a look at a file. */}
      <div className="workspace-tabs-page" hidden={shown !== undefined} inert={shown !== undefined}>
        {children}
      </div>
      {shown && <WorkflowFileView file={shown} />}
    </Tabs>
  )
}
