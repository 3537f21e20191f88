import { Ellipsis, Pencil, Trash2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import { IconButton } from "../../ui/IconButton";
import { Menu, MenuItem } from "../../ui/Menu";

interface RowAction {
  label: string;
  run: () => void;
  "data-testid"?: string;
}

interface RowMenuProps {
  /** Names the line for those who can't see it beside the button. */
  of: string;
  edit?: RowAction | undefined;
  remove: RowAction;
}

/** What can be done with a line of the page, besides ticking it. */
export function RowMenu({ of, edit, remove }: RowMenuProps) {
  const { t } = useTranslation();
  const title = t("accountDetail.actions.menuLabel");
  return (
    <Menu
      trigger={
        <IconButton label={`${title} : ${of}`} title={title}>
          <Ellipsis aria-hidden size={18} />
        </IconButton>
      }
    >
      {edit && (
        <MenuItem
          icon={<Pencil aria-hidden size={16} />}
          onSelect={edit.run}
          data-testid={edit["data-testid"]}
        >
          {edit.label}
        </MenuItem>
      )}
      <MenuItem
        tone="danger"
        icon={<Trash2 aria-hidden size={16} />}
        onSelect={remove.run}
        data-testid={remove["data-testid"]}
      >
        {remove.label}
      </MenuItem>
    </Menu>
  );
}
