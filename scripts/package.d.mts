export function makePackage(
  folder: string,
  channel: 'stable' | 'unstable',
  compression?: 'xz' | 'none',
): Promise<string>
