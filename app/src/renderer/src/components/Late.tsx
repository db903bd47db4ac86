import type { ReactNode } from 'react'
import './Late.css'

/** For what is over in a moment as a rule, such as "Reading…". It shows only when it lasts: until then it would flicker. */
export function Late({ children }: { readonly children: ReactNode }) {
  return <div className="late">{children}</div>
}
