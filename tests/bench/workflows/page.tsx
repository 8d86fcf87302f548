import '@renderer/kit/styles/index.css'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { WorkflowCanvas } from '@renderer/features/workflowGraph'
import { manySteps } from '@renderer/features/workflowGraph/canvas/testing/samples'

const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))

/** Until what was begun in this frame has been painted. */
const painted = async () => {
  await frame()
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = resolve
    port2.postMessage(null)
  })
}

const root = createRoot(document.body)
document.body.style.cssText = 'display: flex; height: 100vh; margin: 0'

/** Opens a workflow that nobody has seen before. */
async function measureOpening(steps: number): Promise<number> {
  const graph = manySteps(steps)
  root.render(null)
  await painted()
  const start = performance.now()
  flushSync(() =>
    root.render(<WorkflowCanvas graph={graph} selectedNodeId={null} onSelectNode={() => {}} />),
  )
  while (!document.querySelector('.workflow-route')) await painted()
  await painted()
  return performance.now() - start
}

/** Moves across the whole graph, seen as a whole and close by. */
async function measureMoving(): Promise<number> {
  const canvas = document.querySelector('.react-flow__pane')
  const scroll = (deltaX: number, deltaY: number) =>
    canvas?.dispatchEvent(
      new WheelEvent('wheel', { deltaX, deltaY, bubbles: true, cancelable: true }),
    )
  let longest = 0
  for (const button of ['Show all steps', 'Zoom in', 'Zoom in', 'Zoom in']) {
    document.querySelector<HTMLElement>(`[aria-label="${button}"]`)?.click()
    await new Promise((resolve) => setTimeout(resolve, 400))
    let last = await frame()
    for (let moves = 0; moves < 60; moves += 1) {
      scroll(moves < 30 ? 90 : -90, 7)
      const now = await frame()
      longest = Math.max(longest, now - last)
      last = now
    }
  }
  return longest
}

Object.assign(window, { measureOpening, measureMoving })
