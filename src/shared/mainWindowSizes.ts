/** The main window is small for signing in, and has the person's own size for the workspace. */
export const authWindowMinSize = { width: 560, height: 620 }
export const authWindowTargetSize = { width: 620, height: 680 }
export const mainWindowMinSize = { width: 900, height: 640 }
export const mainWindowDefaultSize = { width: 1100, height: 760 }
