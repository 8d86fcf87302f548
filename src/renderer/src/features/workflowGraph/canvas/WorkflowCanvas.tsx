/*
 * Measures its frame once it is visible and only then mounts React Flow, unless the graph exceeds
 * the limits. The graph becomes a drawing and the drawing becomes nodes and edges, both memoized,
 * so a new selection or run state doesn't lay out the graph again. Such states reach the cards
 * through the `CanvasStates` context instead. `useView` gets the focused step and moves the view;
 * key, focus and wheel events on the canvas are passed on to it or to `neighbour`.
 */
import { Background, ReactFlow, ReactFlowProvider, useViewportStore } from '@xyflow/react'
import { Maximize, Minus, Plus, Workflow } from 'lucide-react'
import { type KeyboardEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import { workflowGraphConnections } from '../connections'
import { drawGraph, toFlow } from './drawing'
import { CanvasStates, type WorkflowCanvasStates } from './states'
import { idOfCard, useView } from './useView'
import { useWheel } from './useWheel'
import { neighbour, type Size, viewOfAll, viewOfStep } from './view'
import { WorkflowCard } from './WorkflowCard'
import { WorkflowRoute } from './WorkflowRoute'
import './WorkflowCanvas.css'

export interface WorkflowCanvasProps extends WorkflowCanvasStates {
  graph: WorkflowGraph
  visible?: boolean
  /** In view while none is selected, for instance where a run is now. */
  followedNodeId?: string | null
  /** `overview` shows the whole graph, whatever its size, and follows no step. */
  initialView?: 'focused' | 'overview'
  /** On a page that scrolls, the wheel belongs to the page. */
  scrollsWithPage?: boolean
}

/** A window would stand still for seconds or minutes while it draws more than that. */
const MAX_STEPS = 500
const MAX_ROUTES = 2000
/**
 * Either limit is enough, and both are inclusive: 500 nodes with 2000 routes are still drawn.
 * Nodes are counted first, so the connections of a graph with 20,000 nodes aren't even derived.
 */
const isTooLarge = (graph: WorkflowGraph) =>
  graph.nodes.length > MAX_STEPS || workflowGraphConnections(graph).length > MAX_ROUTES

/** A workflow's steps and routes. Nothing is drawn before it is seen for the first time; then it stays. */
export function WorkflowCanvas({ visible = true, ...props }: WorkflowCanvasProps) {
  const frame = useRef<HTMLDivElement>(null)
  const [opened, setOpened] = useState<Size>()
  // A layout effect, so that the frame is measured and the canvas mounted before the browser
  // paints. It waits for `visible`, because an element that isn't displayed measures 0 by 0.
  useLayoutEffect(() => {
    if (!visible || !frame.current) return
    const { clientWidth: width, clientHeight: height } = frame.current
    // The first size is kept when the canvas is hidden and shown again. It only serves the default
    // viewport, which React Flow reads when it mounts.
    setOpened((size) => size ?? { width, height })
  }, [visible])
  const cannotDraw = useMemo(() => isTooLarge(props.graph), [props.graph])
  return (
    <div ref={frame} className="workflow-canvas">
      {cannotDraw && (
        <EmptyNote icon={<Workflow />} title="This Workflow has too many steps to be drawn.">
          {null}
        </EmptyNote>
      )}
      {opened && !cannotDraw && (
        <ReactFlowProvider>
          <Canvas {...props} visible={visible} opened={opened} />
        </ReactFlowProvider>
      )}
    </div>
  )
}

/**
 * Both maps stand outside the component because React Flow compares them by identity: new objects
 * in each render would make it set up its nodes and edges again.
 */
const nodeTypes = { card: WorkflowCard }
const edgeTypes = { route: WorkflowRoute }

function Canvas(props: WorkflowCanvasProps & { visible: boolean; opened: Size }) {
  const { graph, selectedNodeId, followedNodeId, visible, opened, initialView } = props
  const { scrollsWithPage = false } = props
  const isOverview = initialView === 'overview'
  const canvas = useRef<HTMLDivElement>(null)
  const drawing = useMemo(() => drawGraph(graph), [graph])
  const flow = useMemo(() => toFlow(drawing), [drawing])
  // The selected step comes before the followed one, then the first node; a graph without nodes
  // falls back to its trigger.
  const focused = selectedNodeId ?? followedNodeId ?? graph.nodes[0]?.id ?? graph.trigger.id
  const view = useView(drawing, isOverview ? null : focused, visible)
  // The selector returns a word rather than the zoom, so going from 0.75 to 0.7 renders nothing
  // anew, while 0.5 gives "middle" and 0.3 gives "far".
  const distance = useViewportStore(({ transform: [, , zoom] }) =>
    zoom >= 0.6 ? 'near' : zoom >= 0.36 ? 'middle' : 'far',
  )
  useWheel(canvas, !scrollsWithPage)
  // This object is new in each render, so all cards read the context again. The memoized part of a
  // card is still skipped, but only while `onSelectNode` stays the same function.
  const states = { ...props, onSelectNode: useNewest(props.onSelectNode) }

  /** The arrow keys follow the routes; Tab goes through all cards. */
  function moveFocus(event: KeyboardEvent) {
    // Other keys, and arrows without a neighbour in their direction, give undefined and keep their
    // usual effect.
    const next = neighbour(idOfCard(event.target as Element), event.key, drawing)
    if (next === undefined) return
    event.preventDefault()
    // Ids come from the graph and may hold quotes or brackets, which would break the selector
    // unless escaped. The focus set here also triggers `onFocus`, so the view can follow.
    canvas.current?.querySelector<HTMLElement>(`[data-id="${CSS.escape(next)}"] button`)?.focus()
  }

  return (
    <CanvasStates value={states}>
      <ReactFlow
        {...flow}
        ref={(element) => {
          // As an inline function this ref is called again after each render of the canvas, so the
          // roles are set again too; setting them twice changes nothing.
          canvas.current = element
          if (element) readAsList(element)
        }}
        aria-label={`Steps of ${graph.name}`}
        data-distance={distance}
        nodeTypes={nodeTypes}
        edgeTypes={edgeTypes}
        defaultViewport={
          isOverview ? viewOfAll(drawing, opened, 0.05) : viewOfStep(focused, drawing, opened)
        }
        onMoveStart={(event) => event && view.moveByHand()}
        onWheelCapture={view.moveByHand}
        onKeyDown={moveFocus}
        onFocus={view.showFocus}
        minZoom={0.05}
        maxZoom={1.25}
        panOnScroll={!scrollsWithPage}
        preventScrolling={!scrollsWithPage}
        zoomOnScroll={false}
        zoomOnDoubleClick={false}
        selectionOnDrag
        deleteKeyCode={null}
        nodesDraggable={false}
        nodesConnectable={false}
        nodesFocusable={false}
        edgesFocusable={false}
        elementsSelectable={false}
        disableKeyboardA11y
        proOptions={{ hideAttribution: true }}
      >
        <Background gap={20} size={1.5} />
      </ReactFlow>
      <div className="workflow-zoom" role="group" aria-label="View">
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Zoom in"
          onClick={() => view.zoomBy(1.25)}
        >
          <Plus />
        </IconButton>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Zoom out"
          onClick={() => view.zoomBy(0.8)}
        >
          <Minus />
        </IconButton>
        <IconButton
          variant="borderless"
          size="sm"
          aria-label="Show all steps"
          onClick={view.showAll}
        >
          <Maximize />
        </IconButton>
      </div>
    </CanvasStates>
  )
}

/** The same function as long as the canvas is there, so that no card is drawn again for a new one. */
function useNewest<Value>(handle: (value: Value) => void): (value: Value) => void {
  const newest = useRef(handle)
  useLayoutEffect(() => {
    // Without a dependency list this runs after each render, so a click reaches the latest handler
    // although the returned function never changes.
    newest.current = handle
  })
  return useCallback((value) => newest.current(value), [])
}

/** The library calls itself an application, in which screen readers don't read. */
function readAsList(canvas: HTMLElement) {
  // The cards get the role `listitem` in `toFlow` and need a list around them. The lines can be
  // hidden, since each card says in words where it leads.
  canvas.setAttribute('role', 'group')
  canvas.querySelector('.react-flow__nodes')?.setAttribute('role', 'list')
  for (const drawing of canvas.querySelectorAll('.react-flow__edges, .react-flow__background'))
    drawing.setAttribute('aria-hidden', 'true')
}
