import type { ComponentProps } from 'react'
import { dialogInput } from '../components/dialog/Field.tsx'

/** With bounds the browser knows a year that is half typed. Such a field is invalid, as one that lacks a part is. */
export function DueInput(props: ComponentProps<'input'>) {
  return <input {...props} className={dialogInput} type="date" min="1000-01-01" max="9999-12-31" />
}
