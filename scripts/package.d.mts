export function layOut(stage: string, channel: 'stable' | 'unstable'): Promise<unknown>
