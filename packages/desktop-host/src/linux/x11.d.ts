/** As much of the library as is used here. */
declare module 'x11' {
  type Done<Value> = (error: Error | null, value: Value) => void

  export interface XEvent {
    name: string
    wid: number
    /** The window that has changed, where `wid` is the one that somebody watches. */
    wid1: number
    parent: number
    width: number
    overrideRedirect: boolean
    x: number
    y: number
    rootx: number
    rooty: number
    keycode: number
    // Somebody asks for what is selected.
    requestor: number
    selection: number
    target: number
    property: number
    time: number
    /** As the display sent it. */
    rawData: Buffer
  }

  export interface ShapeExtension {
    Op: { Set: number }
    Kind: { Bounding: number; Input: number }
    Rectangles(
      op: number,
      kind: number,
      window: number,
      x: number,
      y: number,
      rectangles: number[][],
    ): void
  }

  export interface ResourceExtension {
    QueryClientIds(
      specs: { client: number; mask: number }[],
      done: Done<{ value: number[] }[]>,
    ): void
  }

  export interface XClient {
    atoms: Record<string, number>
    AllocID(): number
    InternAtom(onlyIfExists: boolean, name: string, done: Done<number>): void
    QueryPointer(window: number, done: Done<{ rootX: number; rootY: number }>): void
    GetInputFocus(done: Done<{ focus: number }>): void
    SetSelectionOwner(owner: number, selection: number, time: number): void
    SendEvent(window: number, propagate: boolean, mask: number, event: Partial<XEvent>): void
    GetSelectionOwner(selection: number, done: Done<number>): void
    CreateColormap(id: number, window: number, visual: number, alloc: number): void
    CreateWindow(
      id: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      border: number,
      depth: number,
      windowClass: number,
      visual: number,
      values: object,
    ): void
    ChangeWindowAttributes(id: number, values: object): void
    ChangeProperty(
      mode: number,
      id: number,
      name: number,
      type: number,
      units: number,
      data: Buffer,
    ): void
    CreateGC(id: number, drawable: number): void
    PutImage(
      format: number,
      drawable: number,
      gc: number,
      width: number,
      height: number,
      x: number,
      y: number,
      leftPad: number,
      depth: number,
      data: Buffer,
    ): void
    MoveResizeWindow(id: number, x: number, y: number, width: number, height: number): void
    ReparentWindow(id: number, parent: number, x: number, y: number): void
    MapWindow(id: number): void
    RaiseWindow(id: number): void
    UnmapWindow(id: number): void
    DestroyWindow(id: number): void
    require(name: 'shape', done: Done<ShapeExtension>): void
    require(name: 'res', done: Done<ResourceExtension>): void
    on(event: 'event', listener: (event: XEvent) => void): void
    on(event: 'error' | 'end', listener: (error: Error) => void): void
    off(event: 'event', listener: (event: XEvent) => void): void
    terminate(): void
  }

  export interface XDisplay {
    client: XClient
    screen: {
      root: number
      depths: Record<number, Record<string, { class: number; vid: number }>>
    }[]
  }

  const x11: {
    createClient(done: Done<XDisplay>): XClient
    eventMask: Record<
      | 'Exposure'
      | 'KeyPress'
      | 'PointerMotion'
      | 'ButtonPress'
      | 'ButtonRelease'
      | 'LeaveWindow'
      | 'StructureNotify'
      | 'SubstructureNotify',
      number
    >
  }
  export default x11
}
