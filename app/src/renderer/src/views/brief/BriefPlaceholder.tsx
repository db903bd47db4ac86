import './BriefPlaceholder.css'

/** Stands where the brief will be, and has its shape. */
export function BriefPlaceholder({ activity }: { readonly activity: 'Writing' | 'Loading' }) {
  return (
    <section className="brief-placeholder" aria-busy="true" aria-label={`${activity} daily brief`}>
      <p role="status">{activity} your daily brief…</p>
      <div className="brief-placeholder__shapes" aria-hidden="true">
        <div className="brief-placeholder__narrative">
          <i />
          <i />
          <i />
        </div>
        <div className="brief-placeholder__tiles">
          <i />
          <i />
          <i />
          <i />
        </div>
        <div className="brief-placeholder__card">
          <i />
          <i />
        </div>
      </div>
    </section>
  )
}
