import type { ReactNode } from 'react'
import './Dialog.css'

/** The buttons at a dialog's end. The one that does what the dialog is for comes last. */
export function DialogActions({ children }: { readonly children: ReactNode }) {
  return <footer className="dialog-actions">{children}</footer>
}
