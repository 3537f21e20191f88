import type { ReactNode } from "react";
import { Checkbox } from "./Checkbox";
import { Notice } from "./Notice";

export interface TxGuardNoticeProps {
  /** Most likely wrong, rather than merely uncertain. */
  isRefused: boolean;
  title: string;
  children: ReactNode;
  confirmLabel: string;
  isConfirmed: boolean;
  onConfirm: (isConfirmed: boolean) => void;
}

/** What speaks against an entry: it can be saved once the user has answered for it. */
export function TxGuardNotice({
  isRefused,
  title,
  children,
  confirmLabel,
  isConfirmed,
  onConfirm,
}: TxGuardNoticeProps) {
  return (
    <div data-asks>
      <Notice tone={isRefused ? "error" : "warning"} withoutIcon title={title}>
        {children}
        <Checkbox label={confirmLabel} checked={isConfirmed} onChange={onConfirm} />
      </Notice>
    </div>
  );
}
