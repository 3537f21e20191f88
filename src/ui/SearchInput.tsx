import { Search } from "lucide-react";
import { mergeClassNames } from "../core/format/classNames";
import { TextInput } from "./Field";

interface SearchInputProps {
  value: string;
  onChange: (text: string) => void;
  /** Also its name, outside of a `Field`. */
  placeholder: string;
  className?: string | undefined;
}

/** Narrows down a list as one types. `StockSearch` finds what isn't in it. */
export function SearchInput({ value, onChange, placeholder, className }: SearchInputProps) {
  return (
    <span className={mergeClassNames("relative block", className)}>
      <Search
        aria-hidden
        size={16}
        className="pointer-events-none absolute top-1/2 left-3 -translate-y-1/2 text-muted"
      />
      <TextInput
        type="search"
        value={value}
        placeholder={placeholder}
        onChange={(event) => onChange(event.target.value)}
        className="pl-9"
      />
    </span>
  );
}
