import { Late } from '../components/Late.tsx'
import './Reading.css'

export function Reading() {
  return (
    <Late>
      <p className="reading">Reading…</p>
    </Late>
  )
}
