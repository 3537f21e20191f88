interface DisabledReasonProps {
  /** What the button names as its `aria-describedby`. */
  id: string;
  children: string;
}

/** Says beside a button why it can't be pressed: a finger sees no tooltip. */
export function DisabledReason({ id, children }: DisabledReasonProps) {
  return (
    <p id={id} className="text-sm text-muted">
      {children}
    </p>
  );
}
