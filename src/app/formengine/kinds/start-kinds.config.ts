import type { Type } from '@angular/core';
import { ButtonField } from './button-field.component';
import type { FieldKind } from './field-kind';
import { PasswordField } from './password-field.component';
import { TextField } from './text-field.component';

/** The kinds that sign-in needs; they come with the app. */
export const startKinds: Record<string, Type<FieldKind>> = {
  Button: ButtonField,
  Password: PasswordField,
  Text: TextField,
};
