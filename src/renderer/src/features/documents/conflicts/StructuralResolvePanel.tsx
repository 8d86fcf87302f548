/*
 * Lists the conflicting fields as radio groups and turns the choices into one resolved document.
 * Choices gather in `picks`, by conflict id and then by attribute. Resolve joins them with the
 * merged content and passes the result to the caller.
 */
import {
  assembleStructuralResolution,
  type ConflictSide,
  type StructuralConflictNode,
  type StructuralResolutionPicks,
} from '@loomwell/app-html'
import { useState } from 'react'
import { ResolvePanel, type ResolvePanelProps } from './ResolvePanel'

const SIDES: ConflictSide[] = ['mine', 'theirs']

/** Fields of a page with two values each, of which a person chooses one. */
export function StructuralResolvePanel({
  mergedContent,
  nodes,
  onResolve,
  ...panel
}: ResolvePanelProps & { nodes: readonly StructuralConflictNode[] }) {
  // Holds only what somebody clicked. A missing entry counts as mine, both for the checked radio
  // and in the assembled text, so Resolve works without any click.
  const [picks, setPicks] = useState<StructuralResolutionPicks>({})
  // Copies both levels, so a choice for one attribute keeps those made for other attributes of the
  // same conflict.
  const pick = (conflictId: string, attr: string, side: ConflictSide) =>
    setPicks((all) => ({ ...all, [conflictId]: { ...all[conflictId], [attr]: side } }))

  return (
    <ResolvePanel
      {...panel}
      title="This document changed elsewhere. Choose which value to keep for each field."
      onResolve={() => onResolve(assembleStructuralResolution(mergedContent, picks))}
    >
      <ul>
        {nodes.map(({ conflictId, elementId = conflictId, candidates }, index) => (
          <li key={index}>
            {elementId}
            {candidates.map(({ attr, ...values }) => (
              <div key={attr} className="resolve-panel-field" role="radiogroup" aria-label={attr}>
                {attr}
                {SIDES.map((side) => (
                  <label key={side}>
                    <input
                      type="radio"
                      name={`${conflictId}-${attr}`}
                      checked={(picks[conflictId]?.[attr] ?? 'mine') === side}
                      onChange={() => pick(conflictId, attr, side)}
                    />
                    {side}: {values[side]}
                  </label>
                ))}
              </div>
            ))}
          </li>
        ))}
      </ul>
    </ResolvePanel>
  )
}
