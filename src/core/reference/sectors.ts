export interface Sector {
  id: string;
  label: string;
  emoji: string;
  color: string;
  isBuiltin: boolean;
}
