export { useCalendarConnection } from './useCalendarConnection'
