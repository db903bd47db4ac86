import './menu.css'

export function MenuSeparator() {
  return <hr className="menu-separator" />
}
