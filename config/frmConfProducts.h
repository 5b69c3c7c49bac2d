// Products: what machines make and use up. Plants have tens of thousands, so the list holds one page of those
// that fit the code and the description looked for.
#pragma once
#include "app/frmEnterNumber.h"
#include "config/ConfigurationOf.h"
#include "config/TargetBoxes.h"
#include "data/fields/ProF.h"
#include "data/order/ProdSet.h"
#include "data/order/Prpr.h"
#include "platform/ui/Dialogs.h"

using ConfiguredProduct = Renamable<Prod>;

class frmConfProducts : public ConfigurationOf<ConfiguredProduct>, public TakesEntries {
    Q_OBJECT
public:
    frmConfProducts();

    // Goes to the page that was typed.
    void UpdateQueryPageUponTextField();
    void entryTaken(int operation, const QString &text) override;

protected:
    using Product = ConfiguredProduct;
    QList<Product> readAll() override;
    Product newRecord() const override;
    void entriesShown() override;
    bool isEdited() const override;
    bool mayStore(Product &typed, const Product *former) const override;
    bool isFormerIdFree() const override { return true; }
    int placeOf(const Product &typed, int former) const override;
    void deleteRecord() override;
    bool storeRecords(QString &reason) override;
    void leave() override;
    bool insert(const Product &added, QString *reason) override;
    bool remove(const Product &gone, QString *reason) override;
    bool update(const Change &change, QString *reason) override;

private:
    void describe();
    void bindEntries();
    void connectEntries();
    void fillChoices();
    void colorType();
    Product shownRecord() const; // as the entries were filled

    // --- Pages
    void ShowPage(int page);
    void Search();
    void readPage();
    int rowsOfPage() const;
    bool mayDropOthers() const;

    // --- What is wrong with an entry, and what still needs a product (frmConfProducts_checks.cpp)
    static bool isReserved(const QString &product);
    bool checkTexts(const Product &typed, const Product *former) const;
    bool mayChangeType(const Product &former) const;
    bool tellNeeded(const QString &product) const;
    // What uses products, in words. Throws when the database doesn't answer.
    QString whatNeeds(const QString &product) const;

    // --- What belongs to the chosen product (frmConfProducts_links.cpp)
    void connectLinks();
    // Whether it is chosen and stored; saves if need be.
    bool mayLink();
    bool removeLinks(const QString &product, QString *reason) const;
    static QList<Prpr> recipeOf(const Product &product); // throws when the database doesn't answer
    void copyRelations();
    void pasteRelations();

    TarskButton *cmdQueryPageFirst = nullptr;
    TarskButton *cmdQueryPagePrev = nullptr;
    ui::TextBox *txtQueryPageActual = nullptr;
    ui::Label *lblQueryPageTotal = nullptr;
    TarskButton *cmdQueryPageNext = nullptr;
    TarskButton *cmdQueryPageLast = nullptr;
    ui::Label *lblCod = nullptr;
    ui::TextBox *txtId = nullptr;
    ui::Label *lblDesc = nullptr;
    ui::ComboBox *cmbLang = nullptr;
    ui::TextBox *txtDescription = nullptr;
    TarskButton *cmdFilter = nullptr;
    ui::Label *lblType = nullptr;
    ui::ComboBox *cmbProdType = nullptr;
    ui::Label *lblEquivalente = nullptr;
    ui::TextBox *txtEquivalents = nullptr;
    ui::Label *lblWeight = nullptr;
    ui::TextBox *txtWeight = nullptr;
    ui::Label *lblUnit = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::Label *lblReplacement = nullptr;
    ui::TextBox *txtReplacement = nullptr;
    ui::Label *lblExpiration = nullptr;
    ui::TextBox *txtExpiration = nullptr;
    ui::ControlArray<ui::Label> lblDays;
    ui::Label *lblMinStock = nullptr;
    ui::TextBox *txtMinStock = nullptr;
    ui::CheckBox *chkGroup = nullptr;
    ui::CheckBox *chkInPct = nullptr;
    ui::CheckBox *chkInterIgn = nullptr;
    ui::CheckBox *chkRecurring = nullptr;
    TarskButton *cmdCopy = nullptr;
    TarskButton *cmdPaste = nullptr;
    TarskButton *cmdIO = nullptr;
    TarskButton *cmdFields = nullptr;
    TarskButton *cmdConsTarget = nullptr;
    TarskButton *cmdConsTheoric = nullptr;
    ui::FileDialog *cdi1 = nullptr;

    Prod::Filter m_filter;
    bool m_showsFilter = false; // in the entries of a new product
    int m_page = 1;
    int m_pages = 0;
    // Of the product in the entries, without one of their own.
    Descriptions m_descriptions;
    TargetBoxes m_targets;

    struct Copy {
        QList<ProF> fields;
        QList<Prpr> relations;
    };
    std::optional<Copy> m_copy;
};
