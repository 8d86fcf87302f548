import { Folder } from 'lucide-react'
import { NameField } from '@renderer/kit/controls/NameField'
import { usePageEscape } from '@renderer/kit/controls/usePageEscape'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import { rowOfSpace } from './spaceRow'
import { changeSpace, refusedName } from './spaceChanges'

interface RenameSpaceFormProps {
  connection: Connection
  space: KnowledgeFolder
  tree: SpacesTree
  onClose(): void
}

/** Stands over the row of the Space. */
export function RenameSpaceForm({ connection, space, tree, onClose }: RenameSpaceFormProps) {
  usePageEscape(onClose)
  return (
    <div
      className="space-rename"
      // The system's menu pastes a name; that of the row has nothing for it.
      onContextMenu={(event) => event.stopPropagation()}
      // The keys of the field move nothing in the tree around it.
      onKeyDown={(event) => event.stopPropagation()}
    >
      <NameField
        label="Folder name"
        name={space.name}
        start={<Folder />}
        buttons={{ save: 'Save folder name', cancel: 'Cancel' }}
        refuse={(name) => refusedName(name, 'Enter a folder name.')}
        failure={formatLoomwellError}
        onSave={(name) =>
          changeSpace(connection, tree, (client) => client.renameKnowledgeFolder(space.id, name))
        }
        onClose={onClose}
        findName={() => rowOfSpace(space).current}
      />
    </div>
  )
}
