export { useScheduleFireToasts } from './fireToasts/useScheduleFireToasts'
