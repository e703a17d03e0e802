import type { Type } from '@angular/core';
import { ButtonField } from './button-field.component';
import type { FieldKind } from './field-kind';
import { PasswordField } from './password-field.component';
import { TextField } from './text-field.component';

/** The kinds of fields that the sign-in form needs, which are part of the main bundle. */
export const startKinds: Record<string, Type<FieldKind>> = {
  Button: ButtonField,
  Password: PasswordField,
  Text: TextField,
};
