/*
 * Catches errors thrown while a view is drawn and shows a message with a retry button in its
 * place. The error goes into the state, which picks between the children and the message, and is
 * logged separately with the component stack. A retry clears the state, and a new key replaces the
 * whole boundary.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from './Button.tsx'
import './ViewBoundary.css'

export interface ViewBoundaryProps {
  /** Another key is another view: it starts afresh, without the failure of the one before. */
  readonly resetKey: string
  readonly children: ReactNode
}

/** A view that can't be drawn leaves the rest of the window working. */
export function ViewBoundary({ resetKey, children }: ViewBoundaryProps) {
  // React drops a component whose key changes, along with its state, so no code has to reset the
  // failure.
  return <Boundary key={resetKey}>{children}</Boundary>
}

interface State {
  /**
   * The error is wrapped because anything can be thrown: a thrown `null` would otherwise look like
   * no failure.
   */
  readonly failure: { readonly error: unknown } | null
}

class Boundary extends Component<{ readonly children: ReactNode }, State> {
  override state: State = { failure: null }

  static getDerivedStateFromError(error: unknown): State {
    return { failure: { error } }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error('[view] render failed:', error, componentStack)
  }

  override render(): ReactNode {
    const { failure } = this.state
    // After a retry the children are drawn from here again; if they still throw, the failure is
    // set anew.
    if (!failure) return this.props.children
    const { error } = failure
    return (
      <section className="view-failure" role="alert" aria-atomic="true">
        <h2>This view could not be drawn</h2>
        <p>
          The rest of the app still works — pick something else in the sidebar. Your mail and everything the agents have
          done are untouched; this is only the drawing of this screen.
        </p>
        <p className="view-failure__message selectable">{error instanceof Error ? error.message : String(error)}</p>
        <Button onClick={() => this.setState({ failure: null })}>Retry this view</Button>
      </section>
    )
  }
}
