/** Whether a person has asked their system for pages that don't move. Stylesheets obey by themselves. */
export const wantsLessMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches
