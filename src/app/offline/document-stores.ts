import { Service } from '@angular/core';
import { UserModel } from '../signin/user.model';

/** The company's users as this device knows them. */
@Service()
export class UserDocumentsStore {
  async getAll(): Promise<UserModel[]> {
    return [];
  }

  async mutateMany(_records: UserModel[]): Promise<void> {
    return;
  }
}
